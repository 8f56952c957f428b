import dayjs, { type Dayjs } from 'dayjs'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { figuresOf, type StatisticOverview } from './figures'
import { ReportDataService } from './ReportDataService'

const DATE = 'YYYY-MM-DD'

/** The figures from one day to another, both included. */
async function getStatisticForPeriod(start: Dayjs, end: Dayjs): Promise<StatisticOverview> {
  try {
    return figuresOf(await ReportDataService.getStatistic(start.format(DATE), end.format(DATE)))
  } catch (error) {
    if (ServerErrorService.notFound(error)) return figuresOf({}) // nothing has happened yet
    throw error
  }
}

/** How the organisation uses the app. */
export const AppAdminStatisticService = {
  getStatisticForPeriod,
  getStatisticForNumberOfDays: (days: number) => getStatisticForPeriod(dayjs().subtract(days, 'day'), dayjs()),
}
