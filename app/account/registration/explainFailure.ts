import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { FailedResponse } from '@/shell/http/FailedResponse'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'

/**
 * In place of `reportFailure` for requests of people who aren't signed in: tells them why there was no useful answer, and
 * keeps what they have entered out of the log. Returns the short form, to be shown beside the input, when the cause is the
 * connection or the server.
 */
export function explainFailure(error: unknown, source: string): string | undefined {
  const status = ServerErrorService.getStatusCode(error)
  // The HTTP layer leaves refused codes to the caller, so nobody has told of them yet.
  const isCode = (error as Partial<FailedResponse>).config?.url?.endsWith('/confirmation/code')
  const isHandled = !isCode && ServerErrorService.handleError(error, false, true)
  const cause = causeOf(status)
  if (isHandled) return cause && t(`common.servererror.notification.title.${cause}`)

  if (cause) {
    const title = t(`common.servererror.notification.title.${cause}`)
    void NotificationFactory.error(t(`common.servererror.notification.body.${cause}`), title)
    return title
  }
  const answer = JSON.stringify((error as Partial<FailedResponse>).data, undefined, 2)
  zvRemoteLogger.error(`${source}: An error occurred, error status code: ${status}, data: ${answer}`)
  NotificationFactory.unexpectedError()
  return undefined
}

function causeOf(status: number | undefined) {
  if (status === 503) return 'status_503'
  if (status === 429) return 'status_429'
  if (!ZvUpdateService.isOnline()) return 'offline' // parts of the app don't load then either
  return status === 0 || status === -1 ? 'service_offline' : undefined
}
