import { t } from '@/shell/languages/texts'
import type { PopupText } from './markupText'
import { notice } from './notice'
import { NotificationFactory } from './NotificationFactory'

/**
 * Blocks the page with a spinner, and a text if need be, for as long as the work takes. It always ends, also when the work
 * fails; a notice or an error that the work itself shows takes its place and stays. For a single button `useBusy` is enough.
 * `letsWrite` is for work that takes nothing of what people write: they go on in their text meanwhile.
 */
export async function withSpinner<T>(work: () => Promise<T>, text?: PopupText, letsWrite?: boolean): Promise<T> {
  NotificationFactory.showWithSpinner(text, letsWrite)
  const spinner = notice.value
  try {
    return await work()
  } finally {
    if (notice.value === spinner) NotificationFactory.hide()
  }
}

/** The same for what people save, publish or delete: says so meanwhile, and when something has come of it. */
export async function withProgress<T>(step: 'save' | 'publish' | 'delete', work: () => Promise<T>): Promise<T> {
  const done = await withSpinner(work, t(`common.notification.${step}_progress`))
  if (done) NotificationFactory.success(t(`common.notification.${step}_success`))
  return done
}
