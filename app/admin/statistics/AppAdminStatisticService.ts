import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { chartsOf } from './charts'
import { figuresOf } from './figures'
import { lastDays, showChoosePeriodActionSheet, type Period } from './period'
import { ReportDataService } from './ReportDataService'
import type { StatisticReport } from './StatisticReport'

const DATE = 'YYYY-MM-DD'

async function loadReport(start: string, end: string): Promise<Partial<StatisticReport>> {
  try {
    return await ReportDataService.getStatistic(start, end)
  } catch (error) {
    if (ServerErrorService.notFound(error)) return {} // nothing has happened yet
    throw error
  }
}

/** The figures from one day to another, both included. */
async function getStatisticForPeriod(start: Period['start'], end: Period['end']) {
  const report = await loadReport(start.format(DATE), end.format(DATE))
  return {
    ...figuresOf(report),
    /** Makes the charts anew at each call, in the language of now: it can change while they are on screen. */
    charts: () => chartsOf(report.days ?? [], { start, end }),
  }
}

export type StatisticOverview = Awaited<ReturnType<typeof getStatisticForPeriod>>

/** How the organisation uses the app. */
export const AppAdminStatisticService = {
  getStatisticForPeriod,
  getStatisticForNumberOfDays(days: number) {
    const { start, end } = lastDays(days)
    return getStatisticForPeriod(start, end)
  },
  showChoosePeriodActionSheet,
}
