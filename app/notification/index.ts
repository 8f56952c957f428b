import type { Subject } from '@/shell/Subject'
import { BadgeCacheService } from './badge/BadgeCacheService'
import { InAppNotificationService } from './InAppNotificationService'

/** Badges order the list of the home screen: asked for later, they would move it under the user's finger. */
export const notification: Subject = { services: [BadgeCacheService, InAppNotificationService] }
