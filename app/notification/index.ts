import type { Subject } from '@/shell/Subject'
import { BadgeCacheService } from './badge/BadgeCacheService'
import { InAppNotificationService } from './InAppNotificationService'

/**
 * The badges are loaded first, since they order the list of the home screen: later they would move it under the user's
 * finger.
 */
export const notification: Subject = { services: [BadgeCacheService, InAppNotificationService] }
