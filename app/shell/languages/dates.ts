import dayjs from 'dayjs'
import german from 'dayjs/locale/de'
import calendar from 'dayjs/plugin/calendar'
import localizedFormat from 'dayjs/plugin/localizedFormat'
import relativeTime from 'dayjs/plugin/relativeTime'

dayjs.extend(calendar)
dayjs.extend(localizedFormat)
dayjs.extend(relativeTime)

const otherDays = { nextWeek: 'dddd', sameElse: 'ddd, ll' }

/** English is read everywhere: the device's region tells how its reader writes days and times. */
function readEnglishFormats() {
  const region = /-([A-Z]{2})\b/.exec(navigator.language)?.[1] ?? (/^en/i.test(navigator.language) ? 'US' : 'GB')
  const formatIn = (place: string) =>
    new Intl.DateTimeFormat(`en-${place}`, { month: 'long', day: 'numeric', hour: 'numeric' })
  const known = formatIn(region)
  // Browsers that don't know a region's English write it as in the US.
  const local = known.resolvedOptions().locale === 'en' ? formatIn('GB') : known
  const isMonthFirst = local.formatToParts()[0]!.type === 'month'
  const [short, long] = isMonthFirst ? ['MM/DD/YYYY', 'MMMM D, YYYY'] : ['DD/MM/YYYY', 'D MMMM YYYY']
  const time = local.resolvedOptions().hour12 ? 'h:mm A' : 'HH:mm'
  return { LT: time, L: short, LL: long, LLL: `${long} ${time}`, LLLL: `dddd, ${long} ${time}` }
}

let englishFormats: ReturnType<typeof readEnglishFormats> | undefined

const settings = {
  de: {
    ...german,
    // Beside a name in a list there is little room.
    relativeTime: { ...german.relativeTime, s: 'Sekunden' },
    monthsShort: ['Jan', 'Feb', 'Mär', 'Apr', 'Mai', 'Jun', 'Jul', 'Aug', 'Sep', 'Okt', 'Nov', 'Dez'],
    calendar: {
      ...otherDays,
      sameDay: '[Heute]',
      nextDay: '[Morgen]',
      lastDay: '[Gestern]',
      lastWeek: '[Letzten] dddd',
    },
  },
  en: {
    ...dayjs.Ls.en!,
    /** Not before a date shows: what browsers know of regions takes old phones a tenth of a second. */
    get formats() {
      return (englishFormats ??= readEnglishFormats())
    },
    calendar: {
      ...otherDays,
      sameDay: '[Today]',
      nextDay: '[Tomorrow]',
      lastDay: '[Yesterday]',
      lastWeek: '[Last] dddd',
    },
  },
}
for (const locale of Object.values(settings)) dayjs.locale(locale, undefined, true)

/** The date library with the app's own texts and forms; import it from here, never from the package. */
export { dayjs }
