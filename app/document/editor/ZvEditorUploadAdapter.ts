/*
 * Turns one picture file into an address: the upload goes to a channel or to a form, as the
 * owner's embedded type decides, and the id of the stored document completes the address.
 */
import type { FormDocumentRef } from '../data/DocumentMetadata'
import { prepareForText } from '../upload/preparePicture'
import { UploadDocumentService } from '../upload/UploadDocumentService'
import type { EmbeddedType } from './imageMarks'
import { RichTextEditorService } from './RichTextEditorService'
import { reportFailure } from '@/ui/modal/reportFailure'

/** Whose picture it will be. */
export interface PictureOwner {
  embeddedType?: EmbeddedType
  channelId?: string
  formRefIdAsJson?: FormDocumentRef
}

export const canStorePictures = ({ embeddedType }: PictureOwner) => Boolean(embeddedType)

/** Stores one picture that was put into a text. */
export class ZvEditorUploadAdapter {
  constructor(
    private readonly file: File | Promise<File>,
    private readonly owner: PictureOwner,
  ) {}

  /** Gives the address under which the editor can load the stored picture. */
  async upload(): Promise<{ default: string }> {
    // Stands before the try, so this error reaches the caller with its message and isn't reported
    // here.
    if (!canStorePictures(this.owner)) throw new Error('ZvEditorUploadAdapter: Unsupported document type')
    try {
      return { default: await this.store() }
    } catch (error) {
      reportFailure(error, 'ZvEditorUploadAdapter: Error uploading image')
      // The caller gets a rejection without a reason, as the error was already reported.
      return await Promise.reject()
    }
  }

  private async store() {
    const { embeddedType, channelId = '', formRefIdAsJson = {} } = this.owner
    // Any other type, such as 'embedded-type-form-template', takes the form's way.
    const isChannel = embeddedType === 'embedded-type-channel'
    // A file that is still a promise is awaited here, so its failure is reported like that of the
    // upload.
    const file = await prepareForText(await this.file)
    const { done } = isChannel
      ? UploadDocumentService.addChannelDocumentOnBrowser(channelId, file, false)
      : UploadDocumentService.addFormDocumentOnBrowser(formRefIdAsJson, file)
    const document = await done
    if (!document) throw new Error('The upload was cancelled')
    return isChannel
      ? RichTextEditorService.completeChannelDocumentUrl(channelId, document.galleryId)
      : RichTextEditorService.completeFormDocumentUrl(formRefIdAsJson, document.galleryId)
  }
}
