import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'

export const channel: Subject = {
  dialogs,
  servicesWhenSignedIn: async () => [(await import('./data/ChannelCacheService')).ChannelCacheService],
}
