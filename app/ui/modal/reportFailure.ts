import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t, type TextKey } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { NotificationFactory } from './NotificationFactory'

/** Somebody else can have deleted the record meanwhile. */
const GONE = {
  title: 'mynotifications.popup.title.does_not_exist_anymore',
  body: 'mynotifications.popup.body.does_not_exist_anymore',
} as const

interface Report {
  /** Tells the user as well: in general words, or by the keys of the popup's text and title. */
  tell?: boolean | [body: TextKey, title: TextKey]
}

/**
 * The one way to end work that has failed, a request above all. Causes that everybody has been told of (no connection, an
 * ended session, a service that is down) are neither logged nor told again. `logText` begins with the service's name.
 *
 * `openDialog` does it for a dialog, `explainFailure` for the signed-out screens. What people can put right themselves is
 * told by `NotificationFactory.error` and isn't logged.
 */
export function reportFailure(error: unknown, logText: string, { tell = false }: Report = {}) {
  if (ServerErrorService.changedSince(error)) throw error // no failure yet: `saveMerged` tries it again
  if (ServerErrorService.handleError(error, !tell)) return
  zvRemoteLogger.error(logText, error)
  // Most texts advise another attempt, which doesn't help when the record is gone.
  if (tell && ServerErrorService.notFound(error)) void NotificationFactory.error(t(GONE.body), t(GONE.title))
  else if (Array.isArray(tell)) void NotificationFactory.error(t(tell[0]), t(tell[1]))
  else if (tell) NotificationFactory.unexpectedError(error)
}

/** Waits for work whose caller has to know of a failure, too: reports it, and fails then. */
export async function reporting<T>(work: Promise<T>, logText: string, report?: Report) {
  try {
    return await work
  } catch (error) {
    reportFailure(error, logText, report)
    throw error
  }
}
