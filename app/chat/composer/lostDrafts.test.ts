import { flushPromises } from '@vue/test-utils'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { Group } from '@/group/Group'
import { appEvents } from '@/shell/events'
import { writtenWords } from '@/shell/session/writtenWords'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { lostDrafts } from './lostDrafts'
import { messageDrafts } from './messageDrafts'

beforeAll(lostDrafts.start)
const show = vi.spyOn(ZvPopupService, 'show').mockResolvedValue(undefined)
vi.spyOn(TenantConfigurationService, 'refreshTenantProperties').mockResolvedValue(undefined)
vi.spyOn(writtenWords, 'areKept').mockReturnValue(true)
beforeEach(() => void show.mockClear())

const words = { messageContent: '<p>Hello</p>' }
const sound = { recording: { filename: 'voice.m4a', keptAs: 'file/1' } }
test.each([
  { name: 'words of a group that is gone are shown, and go then', draft: words, on: true, isShown: true },
  { name: 'words wait while such groups are switched off', draft: words, on: false, isShown: false },
  { name: 'a recording, which nobody is shown, stays', draft: sound, on: true, isShown: false },
])('$name', async ({ draft, on, isShown }) => {
  const settings = { tenantKey: 'tellimora', rapidGroupEnabled: true, groupEnabled: on }
  vi.spyOn(TenantConfigurationService, 'getTenantProperties').mockReturnValue(settings)
  Object.assign(messageDrafts.draftOf('g1'), { messageContent: '', recording: undefined }, draft)
  messageDrafts.save()
  appEvents.send('group:clearcache', { groupId: 'g1', gone: { id: 'g1', rapid: false } as Group })
  await flushPromises()
  expect([show.mock.calls.length, messageDrafts.isWritten('g1')]).toEqual([isShown ? 1 : 0, !isShown])
})

test('the list of groups can have come before this service', async () => {
  const settings = { tenantKey: 'tellimora', groupEnabled: true }
  vi.spyOn(TenantConfigurationService, 'getTenantProperties').mockReturnValue(settings)
  vi.spyOn(GroupCacheService, 'goneGroups').mockReturnValue([{ id: 'g2' } as Group])
  Object.assign(messageDrafts.draftOf('g2'), words)
  lostDrafts.start()
  await flushPromises()
  expect(show).toHaveBeenCalledOnce()
})
