/*
 * Mounts the dashboard's controller in a kept-alive screen and leaves and revisits it, to see what
 * is loaded again and when. The figures are made to fail late, and the search for administrators
 * changes its answer halfway.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, KeepAlive, ref } from 'vue'
import { later } from '@/testing/later'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { UserSearchService } from '@/user/search/UserSearchService'
import { AppAdminStatisticService, type StatisticOverview } from '../statistics/AppAdminStatisticService'
import { useAdminDashboardController } from './AdminDashboardController'

test('figures that have failed are loaded at the next visit, administrators also after a change', async () => {
  const found = { allUsersFromServer: [{ user: { id: 'u1' } }] } as Awaited<ReturnType<typeof ask>>
  const ask = vi.spyOn(UserSearchService, 'serverAdvancedSearch').mockResolvedValue(found)
  const slow = later<StatisticOverview>()
  const figures = { countActiveUsers: 7 } as StatisticOverview
  // The first request gets the slow promise, which the test rejects by hand; later ones succeed at
  // once.
  vi.spyOn(AppAdminStatisticService, 'getStatisticForNumberOfDays')
    .mockResolvedValue(figures)
    .mockReturnValueOnce(slow.promise)
  let dashboard!: ReturnType<typeof useAdminDashboardController>
  const Screen = defineComponent(() => {
    dashboard = useAdminDashboardController()
    return () => h('div')
  })
  const isShown = ref(true)
  // KeepAlive only puts the screen aside when it is hidden, so the same controller lives on
  // between visits.
  mount(() => h(KeepAlive, () => isShown.value && h(Screen)))
  await flushPromises()
  async function comeBack() {
    for (const now of [false, true]) {
      isShown.value = now
      await flushPromises()
    }
  }

  // This visit falls while the first request is still under way, so there is no failure yet that
  // it could make good.
  await comeBack()
  slow.reject({ status: 500 })
  await flushPromises()
  expect(dashboard.errorGettingStatistic).toBe(true)
  await comeBack()
  expect(dashboard).toMatchObject({ errorGettingStatistic: false, figures, adminUsers: found.allUsersFromServer })

  // The profile has taken the role from its person.
  ZvModalService.showUserProfile = () => Promise.resolve(null)
  // Has to be set before the profile opens, because that closes at once and the administrators are
  // searched for again.
  ask.mockResolvedValue({ ...found, allUsersFromServer: [] })
  dashboard.openUserProfileModal('u1')
  await flushPromises()
  expect(dashboard.adminUsers).toEqual([])
})
