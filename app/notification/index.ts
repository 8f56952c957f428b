import type { Subject } from '@/shell/Subject'
import { InAppNotificationService } from './InAppNotificationService'

export const notification: Subject = {
  services: [InAppNotificationService],
  servicesWhenSignedIn: async () => [(await import('./badge/BadgeCacheService')).BadgeCacheService],
}
