/*
 * Fetches the usage report between two dates with one GET request; failures are left to the
 * caller.
 */
import { BaseUrl } from '@/shell/config'
import { get } from '@/shell/http/answers'
import type { StatisticReport } from './StatisticReport'

/** The report service's call; dates are written "2026-01-31". */
export const ReportDataService = {
  async getStatistic(start: string, end: string) {
    // Both dates are encoded, so no character in them can break the query.
    const query = `start=${encodeURIComponent(start)}&end=${encodeURIComponent(end)}&query=ALL`
    return get<StatisticReport>(`${BaseUrl.report}statistic?${query}`)
  },
}
