import { reportFailure } from '@/ui/modal/reportFailure'

/** For a `SavedSwitch`: saves its new position, and tells the user when that fails. */
export const savingSwitch =
  (save: (isOn: boolean) => Promise<unknown>, logText: string, tell: [body: string, title: string]) =>
  async (isOn: boolean) => {
    try {
      await save(isOn)
    } catch (error) {
      reportFailure(error, logText, { tell })
      throw error
    }
  }
