import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, KeepAlive, ref } from 'vue'
import { later } from '@/testing/later'
import { UserSearchService } from '@/user/search/UserSearchService'
import { AppAdminStatisticService, type StatisticOverview } from '../statistics/AppAdminStatisticService'
import { useAdminDashboardController } from './AdminDashboardController'

test('figures that fail after their reader has come back are loaded at the next visit', async () => {
  vi.spyOn(UserSearchService, 'serverAdvancedSearch').mockRejectedValue({ status: 500 })
  const slow = later<StatisticOverview>()
  const figures = { countActiveUsers: 7 } as StatisticOverview
  vi.spyOn(AppAdminStatisticService, 'getStatisticForNumberOfDays')
    .mockResolvedValue(figures)
    .mockReturnValueOnce(slow.promise)
  let dashboard!: ReturnType<typeof useAdminDashboardController>
  const Screen = defineComponent(() => {
    dashboard = useAdminDashboardController()
    return () => h('div')
  })
  const isShown = ref(true)
  mount(() => h(KeepAlive, () => isShown.value && h(Screen)))
  await flushPromises()
  async function comeBack() {
    for (const now of [false, true]) {
      isShown.value = now
      await flushPromises()
    }
  }

  await comeBack()
  slow.reject({ status: 500 })
  await flushPromises()
  expect(dashboard.errorGettingStatistic).toBe(true)
  await comeBack()
  expect(dashboard).toMatchObject({ errorGettingStatistic: false, figures })
})
