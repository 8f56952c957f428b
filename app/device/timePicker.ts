import { zvHelper } from '@/shell/config'

interface TimePickerTexts {
  title: string
  done: string
  cancel: string
}
interface PickerPlugin {
  present(options: object): Promise<{ value: string }>
}

let picker: PickerPlugin | undefined

/** The device's own way to choose a time of day; gives nothing when the user changes their mind. */
async function pick(time: Date, locale: string, { title, done, cancel }: TimePickerTexts): Promise<Date | undefined> {
  if (!zvHelper.isNativeShellPresent()) throw new Error('A browser has no time picker of its own')
  const { registerPlugin } = await import('@capacitor/core')
  picker ??= registerPlugin<PickerPlugin>('DatetimePicker')
  const texts = { title, doneButtonText: done, cancelButtonText: cancel }
  try {
    const { value } = await picker.present({ mode: 'time', value: time.toISOString(), locale, ...texts })
    return new Date(value)
  } catch (error) {
    if (['canceled', 'dismissed'].includes((error as { code?: string }).code ?? '')) return undefined
    throw error
  }
}

export const timePicker = { pick }
