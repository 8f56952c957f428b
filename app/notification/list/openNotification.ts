/*
 * Opens what a notification is about through the news found by its key, and reports failures
 * instead of passing them on.
 */
import type { NotificationHistoryEntry } from '@/shell/Badge'
import { keyOf, newsOf } from '@/shell/News'
import { reportFailure } from '@/ui/modal/reportFailure'

/** Leads to what an entry tells of. */
export async function navigateToNotificationCause(entry: NotificationHistoryEntry) {
  try {
    // Without the await a rejected opening would escape the catch. An entry without news opens
    // nothing.
    await newsOf(keyOf(entry))?.open(entry)
  } catch (error) {
    reportFailure(error, `NotificationListService: Error opening an entry of type ${entry.type}`, { tell: true })
  }
}
