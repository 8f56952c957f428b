import type { PopupText } from './markupText'
import { notice } from './notice'
import { NotificationFactory } from './NotificationFactory'

/**
 * Blocks the page with a spinner, and a text if need be, for as long as the work takes. It always ends, also when the work
 * fails; a notice or an error that the work itself shows takes its place and stays. For a single button `useBusy` is enough.
 */
export async function withSpinner<T>(work: () => Promise<T>, text?: PopupText): Promise<T> {
  NotificationFactory.showWithSpinner(text)
  const spinner = notice.value
  try {
    return await work()
  } finally {
    if (notice.value === spinner) NotificationFactory.hide()
  }
}
