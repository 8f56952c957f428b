import { zvRemoteLogger } from '@/shell/remoteLogger'
import { NotificationFactory } from './NotificationFactory'

/** Waits for a dialog's result. One that can't be opened is reported, and the screen below stays as it is. */
export async function openDialog<Result>(dialog: Promise<Result>, failure: string): Promise<Result | null> {
  try {
    return await dialog
  } catch (error) {
    zvRemoteLogger.error(failure, error)
    NotificationFactory.unexpectedError()
    return null
  }
}
