/*
 * Checks the order by activity and the filter by name on small made-up groups.
 */
import { expect, test } from 'vitest'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { byActivity, matching } from './recentList'

/**
 * The name serves as the id too, and the cast spares the other fields.
 */
const wrapper = (displayName: string, newestBadgeDate?: string) =>
  ({ displayName, newestBadgeDate, group: { id: displayName } }) as GroupWrapper
const names = (wrappers: GroupWrapper[]) => wrappers.map(({ displayName }) => displayName)

test('newest activity first; equal and absent dates keep their order', () => {
  // Two entries share a date and two have none, which shows that ties keep the order of the input.
  const list = [
    wrapper('never'),
    wrapper('old', '2026-01-01T10:00:00Z'),
    wrapper('new', '2026-03-01T10:00:00Z'),
    wrapper('never either'),
    wrapper('as old', '2026-01-01T10:00:00Z'),
  ]
  expect(names(byActivity(list))).toEqual(['new', 'old', 'as old', 'never', 'never either'])
})

// Capitals, outer spaces, a separately coded umlaut and a curly apostrophe make no difference; an
// empty text keeps everything.
test.each([
  ['HARB', ['Project Harbour']],
  [' größe ', ['Größe']],
  ['gro\u0308ße', ['Größe']],
  ['tom’s', ["Tom's team"]],
  ['', ['Project Harbour', 'Größe', "Tom's team"]],
  ['x', []],
])('the filter "%s"', (text, expected) => {
  expect(names(matching([wrapper('Project Harbour'), wrapper('Größe'), wrapper("Tom's team")], text))).toEqual(expected)
})
