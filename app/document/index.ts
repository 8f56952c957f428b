import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'
import { editorLoader } from './editor/editorLoader'
import { textPictures } from './editor/textPictures'

export const document: Subject = {
  dialogs,
  services: [textPictures, editorLoader],
  async servicesWhenSignedIn() {
    const [{ ZvDocumentCacheService }, { unfinishedUploads }] = await Promise.all([
      import('./data/ZvDocumentCacheService'),
      import('./upload/unfinishedUploads'),
    ])
    return [ZvDocumentCacheService, unfinishedUploads]
  },
  startsFirst: true,
}
