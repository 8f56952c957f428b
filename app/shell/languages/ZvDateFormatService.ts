import { dayjs } from './dates'
import { ZvLanguageService } from './ZvLanguageService'

type DateValue = string | number | Date

/** Asks for the language itself, so that dates on screen follow a change of it. */
const format = (date: DateValue, pattern: string) => dayjs(date).locale(ZvLanguageService.getLanguage()).format(pattern)

/** The day in its month, as the language and region write it: "Mar 5", "5 Mar", "5. Mär". */
const dayOfMonth = () =>
  dayjs.Ls[ZvLanguageService.getLanguage()]!.formats.LL!.replace(/,? YYYY/, '').replace('MMMM', 'MMM')

/** "Tue, Mar 5", with the year when it isn't the current one or is asked for. */
function formatDate(date: DateValue, forceYear = false) {
  const withYear = forceYear || dayjs(date).year() !== dayjs().year()
  return format(date, withYear ? 'ddd, ll' : `ddd, ${dayOfMonth()}`)
}

const formatDateShort = (date: DateValue) =>
  format(date, `${ZvLanguageService.getLanguage() === 'de' ? 'dd' : 'ddd'}, ${dayOfMonth()}`)

/** For narrow places that name no weekday. */
const formatDayOfMonth = (date: DateValue) => format(date, dayOfMonth())

/** For tables, where dates stand below each other. */
const formatDateInTable = (date: DateValue) => format(date, 'L LT')

/** An empty or missing date comes back as it is. */
function formatTime(date: DateValue): string
function formatTime(date: DateValue | null | undefined): string | null | undefined
function formatTime(date: DateValue | null | undefined) {
  return date ? format(date, 'LT') : date
}

const formatDateAndTime = (date: DateValue, forceYear = false) => `${formatDate(date, forceYear)} ${format(date, 'LT')}`

const MINUTES = { hour: 60, day: 1440, month: 43_830, year: 525_960 }
/** The texts for one and for several of a unit, and up to which number the unit is used. */
const units = [
  { one: 's', several: 's', minutes: 1 / 60, below: 45 },
  { one: 'm', several: 'mm', minutes: 1, below: 60 },
  { one: 'h', several: 'hh', minutes: MINUTES.hour, below: 22 },
  { one: 'd', several: 'dd', minutes: MINUTES.day, below: 26 },
  { one: 'M', several: 'MM', minutes: MINUTES.month, below: 11 },
  { one: 'y', several: 'yy', minutes: MINUTES.year, below: Infinity },
] as const

/** A duration as one speaks of it, to one decimal: "1.5 hours". The date library itself only knows whole numbers. */
function humanizeExactly(minutes: number) {
  const language = ZvLanguageService.getLanguage()
  const inUnit = (unit: (typeof units)[number]) => Math.round((Math.abs(minutes) / unit.minutes) * 10) / 10
  const unit = units.find((candidate) => inUnit(candidate) < candidate.below)!
  const value = inUnit(unit)
  const key = value <= 1 ? unit.one : unit.several
  const number = value.toLocaleString(language)
  const text = dayjs.Ls[language]!.relativeTime![key] as
    | string
    | ((number: string, alone: boolean, key: string) => string)
  return typeof text === 'string' ? text.replace('%d', number) : text(number, true, key)
}

export const ZvDateFormatService = {
  format,
  formatDate,
  formatDateShort,
  formatDayOfMonth,
  formatDateInTable,
  formatTime,
  formatDateAndTime,
  humanizeExactly,
}
