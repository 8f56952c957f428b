/*
 * Mounts the group controller in an empty component and moves the address about under it, with the
 * group subject replaced by a stub that notes which group and event it is asked to open.
 */
import { mount } from '@vue/test-utils'
import { expect, it, onTestFinished, vi } from 'vitest'
import * as navigationHistory from '@/navigation/navigationHistory'
import { router } from '@/shell/router'
import { subjects } from '@/shell/subjects'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { GroupCacheService } from './data/GroupCacheService'
import { useGroupController } from './GroupController'

it('an address opens the event that it names, also over the group that is open already, and keeps the way forward', async () => {
  const opened: string[] = []
  const toEvent = async (...target: unknown[]) => void opened.push(target.join(' ').trim())
  subjects.group = { toEvent, setActive: () => undefined, isUnread: () => false } as unknown as typeof subjects.group
  onTestFinished(() => void (subjects.group = undefined))
  // Two places and one step back leave a way forward to g3, which the controller must not cut off
  // when it enters g1 into the history.
  for (const id of ['g1', 'g3']) navigationHistory.record({ type: 'group', id })
  navigationHistory.step(-1)
  vi.spyOn(ZvUpdateService, 'afterStartup').mockImplementation((_key, begin) => void begin())
  const metaData = { activeGroupWrapper: { group: { id: 'g1' } } }
  vi.spyOn(GroupCacheService, 'getGroupsMetaData').mockReturnValue(metaData as never)
  router.addRoute({ name: 'home.main.group.events', path: '/group/events', component: {} })
  await router.replace('/group/events?groupId=g1&eventId=e1')
  const screen = mount({ setup: useGroupController, render: () => undefined })
  expect(navigationHistory.forwardAvailable()).toBe(true)
  // The open group stays g1 throughout, so the first address asks for nothing: it names no other
  // group and no event.
  for (const query of ['groupId=g1', 'groupId=g1&eventId=e2', 'groupId=g2'])
    await router.replace(`/group/events?${query}`)
  screen.unmount()
  expect(opened).toEqual(['g1 e1', 'g1 e2', 'g2'])
})
