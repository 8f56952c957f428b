/*
 * Registers the document feature with the shell: its dialogs, the services imported along with it,
 * and further ones that servicesWhenSignedIn fetches by dynamic import, side by side, when it is
 * called.
 */
import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'
import { textPictures } from './editor/textPictures'
import { latestEmojis } from './emoji/latestEmojis'
import { strayFiles } from './upload/strayFiles'

export const document: Subject = {
  dialogs,
  services: [textPictures, strayFiles, latestEmojis],
  async servicesWhenSignedIn() {
    const [{ ZvDocumentCacheService }, unfinishedUploads, latePhoto] = await Promise.all([
      import('./data/ZvDocumentCacheService'),
      import('./upload/unfinishedUploads'),
      import('./upload/latePhoto'),
    ])
    return [ZvDocumentCacheService, unfinishedUploads, latePhoto]
  },
  startsFirst: true,
}
