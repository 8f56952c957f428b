/*
 * Checks which flags and which failure text a list gets from the words in a cache's state.
 */
import { expect, test } from 'vitest'
import { listState } from './listState'

// An error outweighs loading: "groups_loading_error" holds both words but isn't loading. The words
// can come in either order.
test.each([
  [undefined, true, false, undefined],
  ['groups_loading', true, false, undefined],
  ['gallery_first_loading', true, false, undefined],
  ['documents_refreshing', true, true, undefined],
  ['groups_loaded', false, false, undefined],
  ['groups_loading_error', false, false, 'not loaded'],
  ['documents_error_loading', false, false, 'not loaded'],
  ['groups_refreshing_error', false, false, 'old'],
  ['gallery_error_refreshing', false, false, 'old'],
])('%s', (state, loading, refreshing, error) => {
  expect(listState(state, 'not loaded', 'old')).toEqual({ loading, refreshing, error })
})
