import './events'
import { appEvents } from '../../shell/events'
import { zvRemoteLogger } from '../../shell/remoteLogger'
import type { FormDocumentRef } from '../documents/DocumentMetadata'
import { NotificationFactory } from '../modal/NotificationFactory'
import type { EmbeddedType } from './imageMarks'
import { RichTextEditorService } from './RichTextEditorService'

/** What the editor needs of the service that stores documents. */
export interface PictureStore {
  addChannelDocumentOnBrowser(
    channelId: string,
    file: File,
    furtherDocumentsFollow: true,
  ): Promise<{ galleryId: string }>
  addFormDocumentOnBrowser(reference: FormDocumentRef, file: File): Promise<{ galleryId: string }>
}

/** Whose picture it will be. */
export interface PictureOwner {
  embeddedType?: EmbeddedType
  channelId?: string
  formRefIdAsJson?: FormDocumentRef
}

export const canStorePictures = ({ embeddedType }: PictureOwner) =>
  Boolean(embeddedType && embeddedType !== 'embedded-type-document-dispatch')

/** Stores one picture that was put into a text, and tells the screens around the editor that it is on its way. */
export class ZvEditorUploadAdapter {
  private isAnnounced = false

  constructor(
    private readonly file: File,
    private readonly store: PictureStore,
    private readonly owner: PictureOwner,
  ) {}

  /** Gives the address under which the editor can load the stored picture. */
  async upload(): Promise<{ default: string }> {
    const send = this.target()
    this.isAnnounced = true
    appEvents.send('rich-text-upload:start')
    try {
      return { default: await send() }
    } catch (error) {
      zvRemoteLogger.error('ZvEditorUploadAdapter: Error uploading image', error)
      NotificationFactory.unexpectedError()
      return await Promise.reject()
    } finally {
      this.abort()
    }
  }

  /** The transfer goes on, but nobody waits for it any more. */
  abort() {
    if (this.isAnnounced) appEvents.send('rich-text-upload:end')
    this.isAnnounced = false
  }

  private target() {
    const { embeddedType, channelId = '', formRefIdAsJson = {} } = this.owner
    if (embeddedType === 'embedded-type-channel') {
      return async () => {
        const { galleryId } = await this.store.addChannelDocumentOnBrowser(channelId, this.file, true)
        return RichTextEditorService.completeChannelDocumentUrl(channelId, galleryId)
      }
    }
    if (embeddedType && canStorePictures(this.owner)) {
      return async () => {
        const { galleryId } = await this.store.addFormDocumentOnBrowser(formRefIdAsJson, this.file)
        return RichTextEditorService.completeFormDocumentUrl(formRefIdAsJson, galleryId)
      }
    }
    throw new Error('ZvEditorUploadAdapter: Unsupported document type')
  }
}
