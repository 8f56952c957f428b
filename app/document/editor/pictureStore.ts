import type { FormDocumentRef } from '../data/DocumentMetadata'

/** A document on its way; nothing when the user has cancelled it. Of a failure the user is told. */
interface Upload {
  done: Promise<{ galleryId: string } | undefined>
}

/** What the editor needs of the service that uploads documents. */
export interface PictureStore {
  addChannelDocumentOnBrowser(channelId: string, file: File, askDetails: false): Upload
  addFormDocumentOnBrowser(reference: FormDocumentRef, file: File): Upload
}

let current: PictureStore | undefined

export const pictureStore = {
  set: (store: PictureStore) => void (current = store),
  get() {
    if (!current) throw new Error('No service stores the pictures of texts')
    return current
  },
}
