import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { onAppLink } from '@/device/appLinks'
import { router } from '@/shell/router'
import { zvPlatformReady } from '@/shell/update/zvPlatformReady'
import { addressInApp, DeeplinkService } from './DeeplinkService'
import { NavigationService } from '@/navigation/NavigationService'

vi.mock('@/device/appLinks')
vi.mock('@/shell/update/zvPlatformReady')

it.each([
  ['https://app.tellimora.example/register?code=ABC123', '/external/register?code=ABC123'],
  ['https://app.tellimora.example/c?c=ABC123', '/c?c=ABC123'],
  ['https://app.tellimora.example/target?groupId=g1&amp;eventId=e1', '/external/target?groupId=g1&eventId=e1'],
  ['https://app.tellimora.example/#/group/messages?groupId=g1', '/group/messages?groupId=g1'],
  ['https://app.tellimora.example/', undefined],
  ['tellimora://group/messages?groupId=g1', '/group/messages?groupId=g1'],
  ['tellimora://authorize?token=x', undefined],
  ['tellimora://', undefined],
  ['no link', undefined],
])('%s leads to %s', (link, address) => expect(addressInApp(link)).toBe(address))

it('a link to what the open tab can show opens it there', async () => {
  vi.mocked(zvPlatformReady).mockResolvedValue(undefined as never)
  const opened: string[] = []
  vi.spyOn(NavigationService, 'navigateToGroup').mockImplementation((...target) => void opened.push(target.join(' ')))
  vi.spyOn(NavigationService, 'navigateToGroupEventTab').mockImplementation(
    (...target) => void opened.push(target.join(' ')),
  )
  router.addRoute({ path: '/group/events', component: {} })
  await router.replace('/group/events?groupId=g1')
  await DeeplinkService.init()
  const [follow] = vi.mocked(onAppLink).mock.lastCall!
  for (const query of ['groupId=g1', 'groupId=g1&eventId=e1', 'groupId=g2']) {
    follow(`tellimora://group/events?${query}`)
    await vi.waitFor(() => expect(router.currentRoute.value.fullPath).toBe(`/group/events?${query}`))
    await flushPromises()
  }
  expect(opened).toEqual(['g1 e1', 'g2'])
})
