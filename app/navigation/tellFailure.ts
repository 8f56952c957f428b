import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'

/** For places that can't be opened. */
export function tellFailure(error: unknown) {
  if (ServerErrorService.handleError(error)) return
  zvRemoteLogger.error('NavigationService: Error opening a place', error)
  NotificationFactory.unexpectedError()
}
