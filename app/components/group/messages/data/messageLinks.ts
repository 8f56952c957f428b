import type { Id } from '../../../../common/records'
import type { MessageDocument } from './CachedMessage'

/** Sends a file to an address; `record` holds what the server is to know of it. */
export interface MessageUploads {
  uploadDocumentOnBrowser(
    url: string,
    file: Blob,
    showSpinner: boolean,
    hideError: boolean,
    record: MessageDocument,
  ): Promise<unknown>
  uploadDocumentOnDevice(
    url: string,
    devicePath: string,
    showSpinner: boolean,
    hideError: boolean,
    record: MessageDocument,
  ): Promise<unknown>
}

export interface MessageGallery {
  refreshGallery(force: boolean): unknown
  removeImage(groupId: Id, galleryId: Id): unknown
}

/** Services that build on the messages and register here. */
export const messageLinks: { uploads?: MessageUploads; gallery?: MessageGallery } = {}
