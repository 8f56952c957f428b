import { ZvModalService } from '../modal/ZvModalService'
import type { ServerDate } from '@/shell/records'
import type { EventAddDateParameters } from './EventAddDateController'
import { initPossibleEventDates, type PossibleEventDate } from './possibleEventDates'
import { createRealDate, dayOf, isSameDay } from './serverDates'
import { reporting } from '../modal/reportFailure'

function choose(parameters: EventAddDateParameters) {
  const dialog = ZvModalService.showEventAddDate({ ...parameters, zvIsNarrowInsetModal: true })
  return reporting(dialog, 'ZvAddDateService: Error choosing a date', { tell: true })
}

/** Asks for the days to vote on. Days that stay keep their times and votes; gives nothing when the user changes their mind. */
async function addDate(before: PossibleEventDate[]) {
  const realDateList = before.map(({ date }) => createRealDate(date))
  const days = (await choose({ realDateList, multiSelect: true })) as Date[] | null
  if (!days) return null
  const chosen = days.map(dayOf)
  const kept = before.filter(({ date }) => chosen.some((day) => isSameDay(day, date)))
  const added = chosen.filter((day) => !before.some(({ date }) => isSameDay(date, day)))
  return initPossibleEventDates([...kept, ...added.map((date) => ({ date }))])
}

/** Asks for one day, without a time. */
async function editSingleDateAsRealDate(
  date: Date | undefined,
  minDateInsteadOfToday?: Date,
  maxDateInsteadOfInTwoYears?: Date,
  isStartDate?: boolean,
  isEndDate?: boolean,
): Promise<ServerDate | null> {
  const realDateList = date ? [date] : []
  const limits = { minDateInsteadOfToday, maxDateInsteadOfInTwoYears }
  const day = (await choose({ realDateList, ...limits, isStartDate, isEndDate })) as Date | null
  return day && dayOf(day)
}

const editSingleDate = (date?: ServerDate, minDate?: Date, isStartDate?: boolean, isEndDate?: boolean) =>
  editSingleDateAsRealDate(createRealDate(date), minDate, undefined, isStartDate, isEndDate)

/** The days of events and of other dated records. */
export const ZvAddDateService = { addDate, editSingleDate, editSingleDateAsRealDate }
