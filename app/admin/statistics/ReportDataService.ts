import { BaseUrl } from '@/shell/config'
import { http } from '@/shell/http/http'
import type { StatisticReport } from './StatisticReport'

/** The report service's call; dates are written "2026-01-31". */
export const ReportDataService = {
  async getStatistic(start: string, end: string) {
    const query = `start=${encodeURIComponent(start)}&end=${encodeURIComponent(end)}&query=ALL`
    return (await http.get<StatisticReport>(`${BaseUrl.report}statistic?${query}`)).data
  },
}
