import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'
import { editorLoader } from './editor/editorLoader'

export const document: Subject = {
  dialogs,
  services: [editorLoader],
  servicesWhenSignedIn: async () => [(await import('./data/ZvDocumentCacheService')).ZvDocumentCacheService],
  startsFirst: true,
}
