// @vitest-environment node
import { useBackend } from '@/testing/backend'
import { effectScope } from 'vue'
import { afterEach, expect, it, vi } from 'vitest'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { popups } from '@/ui/modal/popups'
import { EventCacheService } from '../data/EventCacheService'
import { useAnswer } from './useAnswer'

const backend = useBackend(() => {
  GroupCacheService.start()
  EventCacheService.start()
})
afterEach(async () => {
  await backend.signOutHere()
  await backend.cause('reset')
})

// Without a reason the save request is answered with status 500 and the dialog has to stay. With
// one, somebody cancels or trashes the event after the editor has been set up, so the refusal
// first shows when saving.
it.each([
  ['the server is in trouble', ''],
  ['the event is canceled', 'The event is canceled'],
  ['the event is deleted', 'This event doesn’t exist anymore'],
])('when %s, an answer stays only as long as there is hope for it', async (what, reason) => {
  await backend.signInHere('tom')
  const { group } = await vi.waitUntil(() => GroupCacheService.getGroupWrapper('g1'))
  const eventWrapper = await vi.waitUntil(() => EventCacheService.getEventWrapper('g1', 'e3'))
  const closeModal = vi.fn<() => void>()
  // The composable runs outside of a component here, so a scope owns its effects.
  const editor = effectScope().run(() => useAnswer({ group, eventWrapper, members: [] }, closeModal))!
  Object.assign(editor.copy, { participationState: 'DECLINE', personalNote: 'On holiday' })
  const act = (path: string, body = {}) =>
    backend.cause('act', { userId: 'u1', action: 'call', method: 'PUT', path: `event/v1/e3/group/g1/${path}`, body })
  if (!reason) await backend.cause('fail', { status: 500, match: 'userparticipation' })
  else await (what.includes('canceled') ? act('cancellation') : act('trash', { markedAsTrash: true }))

  // Not awaited yet: save goes on only after its popup has been answered, so waiting here would
  // never end.
  const saving = editor.save()
  const popup = await vi.waitUntil(() => popups[0])
  expect(typeof popup.title === 'string' ? popup.title : '').toBe(reason)
  popup.answer()
  await saving
  // A refusal closes the dialog exactly once, a failure of the server never does. The note stays
  // in the copy either way.
  expect(closeModal).toHaveBeenCalledTimes(reason ? 1 : 0)
  expect(editor.copy.personalNote).toBe('On holiday')
})
