import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { NavigationService } from '@/navigation/NavigationService'
import { router } from '@/shell/router'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { GroupCacheService } from './data/GroupCacheService'
import { useGroupController } from './GroupController'

it('an address opens the event that it names, also over the group that is open already', async () => {
  const opened: string[] = []
  const open = (...target: unknown[]) => void opened.push(target.join(' '))
  vi.spyOn(NavigationService, 'navigateToGroupEventTab').mockImplementation(open)
  vi.spyOn(ZvUpdateService, 'afterStartup').mockImplementation((_key, begin) => void begin())
  const metaData = { activeGroupWrapper: { group: { id: 'g1' } } }
  vi.spyOn(GroupCacheService, 'getGroupsMetaData').mockReturnValue(metaData as never)
  router.addRoute({ name: 'home.main.group.events', path: '/group/events', component: {} })
  await router.replace('/group/events?groupId=g1&eventId=e1')
  const screen = mount({ setup: useGroupController, render: () => undefined })
  for (const query of ['groupId=g1', 'groupId=g1&eventId=e2', 'groupId=g2'])
    await router.replace(`/group/events?${query}`)
  screen.unmount()
  expect(opened).toEqual(['g1 e1', 'g1 e2', 'g2'])
})
