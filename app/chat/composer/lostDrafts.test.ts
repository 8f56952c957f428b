/*
 * Checks when words written for a group that is gone are shown to the user and then dropped. Every
 * test fills drafts, sends `group:clearcache` and lets the promises settle. The event makes `look`
 * go through all drafts, whichever group it names, and drafts live on from one test to the next,
 * so the order of the tests matters.
 */
import { flushPromises } from '@vue/test-utils'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { appEvents } from '@/shell/events'
import { writtenWords } from '@/shell/session/writtenWords'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { lostDrafts } from './lostDrafts'
import * as messageDrafts from './messageDrafts'

// Hooks run after the whole file has been read, so the spies below are in place when `start` looks
// for the first time.
beforeAll(lostDrafts.start)
/**
 * Settles at once, so that `giveBack` goes on to drop the draft.
 */
const show = vi.spyOn(ZvPopupService, 'show').mockResolvedValue(undefined)
vi.spyOn(TenantConfigurationService, 'refreshTenantProperties').mockResolvedValue(undefined)
vi.spyOn(GroupCacheService, 'getGroupsMetaData').mockReturnValue({ groupsLoadingState: 'groups_loaded' })
vi.spyOn(writtenWords, 'areKept').mockReturnValue(true)
beforeEach(() => void show.mockClear())

const words = { messageContent: '<p>Hello</p>' }
const sound = { recording: { filename: 'voice.m4a', keptAs: 'file/1' } }
// A recording has no text, so `giveBack` returns before it asks for the group. A draft whose
// `rapid` is undefined is left out by `messageDrafts.groups`.
test.each([
  { name: 'words of a group that is gone are shown, and go then', draft: words, on: true, isShown: true },
  { name: 'words wait while such groups are switched off', draft: words, on: false, isShown: false },
  { name: 'a recording, which nobody is shown, stays', draft: sound, on: true, isShown: false },
  { name: 'a comment belongs to no group', draft: { ...words, rapid: undefined }, on: true, isShown: false },
])('$name', async ({ draft, on, isShown }) => {
  const settings = { tenantKey: 'tellimora', rapidGroupEnabled: true, groupEnabled: on }
  vi.spyOn(TenantConfigurationService, 'getTenantProperties').mockReturnValue(settings)
  // Clears what the case before left in the same draft. The case comes last, so its undefined
  // `rapid` wins over false.
  Object.assign(messageDrafts.draftOf('g1'), { messageContent: '', recording: undefined, rapid: false }, draft)
  messageDrafts.save()
  appEvents.send('group:clearcache', { groupId: 'g1' })
  await flushPromises()
  expect([show.mock.calls.length, messageDrafts.isWritten('g1')]).toEqual([isShown ? 1 : 0, !isShown])
})

test('words stay where groups are on again, though this device takes them for off', async () => {
  const settings = { tenantKey: 'tellimora', groupEnabled: false }
  vi.spyOn(TenantConfigurationService, 'getTenantProperties').mockReturnValue(settings)
  // Changes the very object that the settings spy returns: a group asked for before this refresh
  // would not be found, and the words would be shown.
  vi.mocked(TenantConfigurationService.refreshTenantProperties).mockImplementationOnce(
    async () => void (settings.groupEnabled = true),
  )
  const found = vi.spyOn(GroupCacheService, 'getOrLoadGroupWrapper')
  found.mockImplementation(async () => (settings.groupEnabled ? ({} as GroupWrapper) : undefined))
  Object.assign(messageDrafts.draftOf('g2'), { ...words, rapid: false })
  appEvents.send('group:clearcache', { groupId: 'g2' })
  await flushPromises()
  expect(show).not.toHaveBeenCalled()
})

test('each load of the groups leads here again, but asks for no other', async () => {
  const settings = { tenantKey: 'tellimora', groupEnabled: true }
  vi.spyOn(TenantConfigurationService, 'getTenantProperties').mockReturnValue(settings)
  // Its words would otherwise be asked for as well, now that no group is found.
  messageDrafts.drop('g2')
  Object.assign(messageDrafts.draftOf('g3'), { ...words, rapid: false })
  Object.assign(messageDrafts.draftOf('g4'), { ...sound, rapid: false })
  const asked: string[] = []
  vi.spyOn(GroupCacheService, 'getOrLoadGroupWrapper').mockImplementation(async (id) => {
    // Imitates a load that reports itself again. The limit of nine ends the round trip if nothing
    // else does.
    if (asked.push(id) < 9) setTimeout(() => appEvents.send('group:clearcache', { groupId: id }))
    return undefined
  })
  // Never settles: the draft of g3 stays written and under way, so only `underWay` keeps the
  // repeated events from asking again.
  const open = Object.assign(new Promise(() => undefined), { close: () => undefined })
  show.mockReturnValueOnce(open)
  appEvents.send('group:clearcache', { groupId: 'g3' })
  // Several turns, as a repeated event would come from a timer of its own.
  for (let times = 0; times < 9; times++) await flushPromises()
  expect(asked).toEqual(['g3'])
})
