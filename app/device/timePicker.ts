import dayjs from 'dayjs'
import { pluginsOf } from './plugin'

interface TimePickerTexts {
  done: string
  cancel: string
}

/** The plugin takes and gives what clocks show here, whatever zone its usual format names. */
const [OURS, PLUGINS] = ['YYYY-MM-DDTHH:mm', "yyyy-MM-dd'T'HH:mm"]

/** What Android answers is written in the digits of the phone's language. Each script has its ten in a row, from zero on. */
const inUsualDigits = (text: string) =>
  text.replace(/\p{Nd}/gu, (digit) => {
    const code = digit.codePointAt(0)!
    let zero = code
    while (/\p{Nd}/u.test(String.fromCodePoint(zero - 1))) zero--
    return String(code - zero)
  })

/** The device's own way to choose a time of day; gives nothing when the user changes their mind. */
async function pick(time: Date, locale: string, { done, cancel }: TimePickerTexts): Promise<Date | undefined> {
  const options = { format: PLUGINS, locale, doneButtonText: done, cancelButtonText: cancel }
  try {
    return await pluginsOf(() => import('@capawesome-team/capacitor-datetime-picker'))(async ({ DatetimePicker }) => {
      const value = dayjs(time).format(OURS)
      return new Date(inUsualDigits((await DatetimePicker.present({ mode: 'time', value, ...options })).value))
    })
  } catch (error) {
    if (['canceled', 'dismissed'].includes((error as { code?: string }).code ?? '')) return undefined
    throw error
  }
}

export const timePicker = { pick }
