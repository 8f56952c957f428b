import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'

export const event: Subject = {
  dialogs,
  servicesWhenSignedIn: async () => [(await import('./data/EventCacheService')).EventCacheService],
}
