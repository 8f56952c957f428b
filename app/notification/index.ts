import type { Subject } from '@/shell/Subject'
import { BadgeCacheService } from './badge/BadgeCacheService'
import { InAppNotificationService } from './InAppNotificationService'

export const notification: Subject = { services: [BadgeCacheService, InAppNotificationService] }
