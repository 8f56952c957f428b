/*
 * Runs `useStatistics` in a mounted component with a mocked report call and a fixed date. The
 * tests follow a chosen period from the action sheet through storage to the request, and check
 * late answers, later visits and recovery from a failure. Storage and mock are shared by the
 * tests, so both are reset before each.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { defineComponent, h, KeepAlive } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { zvStorage } from '@/shell/storage/zvStorage'
import { later } from '@/testing/later'
import { sheets } from '@/ui/modal/ZvActionSheetService'
import { ReportDataService } from './ReportDataService'
import type { StatisticReport } from './StatisticReport'
import { useStatistics, type Statistics } from './useStatistics'

const report = (countActiveUsers: number) => ({ days: [], countActiveUsers }) as unknown as StatisticReport
const getStatistic = vi.spyOn(ReportDataService, 'getStatistic')
beforeEach(() => {
  // Months count from 0, so this is March 31, 2026. Just `Date` is faked; real timers keep
  // `flushPromises` working.
  vi.useFakeTimers({ now: new Date(2026, 2, 31, 15), toFake: ['Date'] })
  // With nothing stored, the period falls back to the last 30 days.
  zvStorage.set('statisticPeriod', undefined)
  getStatistic.mockReset().mockResolvedValue(report(1))
})

async function openScreen() {
  let statistics!: Statistics
  const Screen = defineComponent(() => {
    statistics = useStatistics('Test')
    return () => h('div')
  })
  // Vue calls a component's activation hooks only inside a `KeepAlive`.
  mount(() => h(KeepAlive, () => h(Screen)))
  await flushPromises()
  return statistics
}

/** By its place in the sheet. */
function choose(statistics: Statistics, index: number) {
  // Not awaited yet: the promise settles after a button of the sheet has been clicked, which the
  // next line does.
  const chosen = statistics.choosePeriod(new Event('click'))
  sheets.pop()!.options.buttonClicked!(index)
  return chosen
}

test('the newest period wins, whenever the answers come', async () => {
  const statistics = await openScreen()
  expect(getStatistic).toHaveBeenLastCalledWith('2026-03-01', '2026-03-31')
  const [slow, quick] = [later<StatisticReport>(), later<StatisticReport>()]
  // The first request, for 365 days, gets the slow answer and the second, for 7 days, the quick
  // one.
  getStatistic.mockReturnValueOnce(slow.promise).mockReturnValueOnce(quick.promise)
  await choose(statistics, 4)
  await choose(statistics, 0)
  // Choosing does not wait for the figures, so those of the first load are still there.
  expect(statistics).toMatchObject({ isOutdated: true, daysSelected: 7, overview: { countActiveUsers: 1 } })
  quick.resolve(report(7))
  await flushPromises()
  slow.resolve(report(365))
  await flushPromises()
  // The answer for 365 days came last and was dropped.
  expect(statistics).toMatchObject({ isOutdated: false, overview: { countActiveUsers: 7 } })
})

test('the period chosen last is there on every screen and after a reload', async () => {
  await choose(await openScreen(), 5)
  vi.setSystemTime(new Date(2026, 3, 2))
  // Last month is stored as dates. It was chosen in March, so it stays February although it is
  // April now.
  expect(await openScreen()).toMatchObject({ daysSelected: undefined, endDateFormatted: 'Sat, Feb 28' })
  expect(getStatistic).toHaveBeenLastCalledWith('2026-02-01', '2026-02-28')
  await choose(await openScreen(), 0)
  vi.setSystemTime(new Date(2026, 3, 3))
  await openScreen()
  // A number of days is stored as such and counted back from today: April 3 less 7 days is March
  // 27.
  expect(getStatistic).toHaveBeenLastCalledWith('2026-03-27', '2026-04-03')
  await choose(await openScreen(), 4)
  // The period reaches into the year before, so both dates show their year.
  const years = { startDateFormatted: 'Thu, Apr 3, 2025', endDateFormatted: 'Fri, Apr 3, 2026' }
  expect(await openScreen()).toMatchObject(years)
})

test('after a failure the next answer shows again', async () => {
  getStatistic.mockRejectedValueOnce({ status: 500 })
  const statistics = await openScreen()
  expect(statistics.errorGettingStatistic).toBe(true)
  // The rejection was for one call; this one gets the default answer again.
  await statistics.load()
  expect(statistics).toMatchObject({ errorGettingStatistic: false, overview: { countActiveUsers: 1 } })
})
