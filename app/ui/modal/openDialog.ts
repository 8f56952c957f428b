import { reportFailure } from './reportFailure'
/** Waits for a dialog's result: null when it was left without one, or couldn't be opened, which the user has then been told. */
export async function openDialog<Result>(
  dialog: Promise<Result>,
  failure = 'openDialog: Error in a dialog',
): Promise<Result | null> {
  try {
    return await dialog
  } catch (error) {
    reportFailure(error, failure, { tell: true })
    return null
  }
}
