import type { Dayjs } from 'dayjs'
import { dayjs } from '@/shell/languages/dates'
import { t } from '@/shell/languages/texts'
import { zvStorage } from '@/shell/storage/zvStorage'
import { openDialog } from '@/ui/modal/openDialog'
import { showActions } from '@/ui/modal/showActions'
import { ZvModalService } from '@/ui/modal/ZvModalService'

export interface Period {
  start: Dayjs
  end: Dayjs
  /** How many days back the period goes, whatever day it is; absent for chosen dates. */
  days?: number
}

const KEY = 'statisticPeriod'
const DAYS = [7, 30, 90, 180, 365]

export const lastDays = (days: number): Period => ({ start: dayjs().subtract(days, 'day'), end: dayjs(), days })

function lastMonth(): Period {
  const month = dayjs().subtract(1, 'month')
  return { start: month.startOf('month'), end: month.endOf('month') }
}

/** The period chosen last, which all statistics show, also after a reload. */
export function chosenPeriod(): Period {
  const { days, start, end } = (zvStorage.p[KEY] ?? { days: 30 }) as { days?: number; start?: string; end?: string }
  return days ? lastDays(days) : { start: dayjs(start), end: dayjs(end) }
}

function keep(period: Period) {
  const { start, end, days } = period
  zvStorage.set(KEY, days ? { days } : { start: start.toISOString(), end: end.toISOString() })
  return period
}

/** The dates that the next choice of dates begins with. */
let customRange: Period | undefined

async function chooseDates(): Promise<Period | undefined> {
  const shown = chosenPeriod()
  const { start, end } = (customRange ??= shown.days ? lastDays(30) : shown)
  const range = await openDialog(
    ZvModalService.showChooseCustomTimeRange({ startDate: start.toDate(), endDate: end.toDate() }),
    'AppAdminStatisticService: Close choose custom time range with error',
  )
  if (range) customRange = { start: dayjs(range.startDate), end: dayjs(range.endDate) }
  return range ? customRange : undefined
}

/** Offers the periods beside the clicked element; resolves with nothing when none is chosen. */
export async function showChoosePeriodActionSheet(clickEvent: Event) {
  const period = await showActions<Period | undefined>(
    undefined,
    [
      ...DAYS.map((days) => ({ text: t('common.label.last-n-days', { days }), run: () => lastDays(days) })),
      { text: t('common.label.last-month'), run: lastMonth },
      { text: t('common.label.custom-range'), run: chooseDates },
    ],
    clickEvent,
  )
  return period && keep(period)
}
