import dayjs from 'dayjs'
import german from 'dayjs/locale/de'
import advancedFormat from 'dayjs/plugin/advancedFormat'
import calendar from 'dayjs/plugin/calendar'
import localizedFormat from 'dayjs/plugin/localizedFormat'
import relativeTime from 'dayjs/plugin/relativeTime'

dayjs.extend(advancedFormat)
dayjs.extend(calendar)
dayjs.extend(localizedFormat)
dayjs.extend(relativeTime)

const otherDays = { nextWeek: 'dddd', sameElse: 'ddd, Do MMM YYYY' }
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
