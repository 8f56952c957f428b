import { NotificationFactory } from './NotificationFactory'

/** Shows a spinner, with a text if need be, for as long as the work takes. It always ends, also when the work fails. */
export async function withSpinner<T>(work: () => Promise<T>, text?: string): Promise<T> {
  NotificationFactory.showWithSpinner(text)
  try {
    return await work()
  } finally {
    NotificationFactory.hide()
  }
}
