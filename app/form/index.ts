import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'

export const form: Subject = {
  dialogs,
  servicesWhenSignedIn: async () => [(await import('./data/FormCacheService')).FormCacheService],
}
