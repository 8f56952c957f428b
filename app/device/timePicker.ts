import dayjs from 'dayjs'
import { pluginsOf } from './plugin'

interface TimePickerTexts {
  done: string
  cancel: string
}

/** The plugin takes and gives what clocks show here, whatever zone its usual format names. */
const [OURS, PLUGINS] = ['YYYY-MM-DDTHH:mm', "yyyy-MM-dd'T'HH:mm"]

/** The device's own way to choose a time of day; gives nothing when the user changes their mind. */
async function pick(time: Date, locale: string, { done, cancel }: TimePickerTexts): Promise<Date | undefined> {
  const options = { format: PLUGINS, locale, doneButtonText: done, cancelButtonText: cancel }
  try {
    return await pluginsOf(() => import('@capawesome-team/capacitor-datetime-picker'))(async ({ DatetimePicker }) => {
      const value = dayjs(time).format(OURS)
      return new Date((await DatetimePicker.present({ mode: 'time', value, ...options })).value)
    })
  } catch (error) {
    if (['canceled', 'dismissed'].includes((error as { code?: string }).code ?? '')) return undefined
    throw error
  }
}

export const timePicker = { pick }
