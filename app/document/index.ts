import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'
import { editorLoader } from './editor/editorLoader'
import { textPictures } from './editor/textPictures'

export const document: Subject = {
  dialogs,
  services: [textPictures, editorLoader],
  servicesWhenSignedIn: async () => [(await import('./data/ZvDocumentCacheService')).ZvDocumentCacheService],
  startsFirst: true,
}
