/*
 * Runs the form in which a user writes an important message and turns it into a PDF file. What is
 * typed goes into the editor's copy, which the preview and the picture upload share. Saving builds
 * the file from the message and the sender's record.
 */
import { computed } from 'vue'
import { useEditor } from '@/ui/modal/useEditor'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { PdfMakeService } from '@/document/pdf/PdfMakeService'
import { printableImage } from '@/document/pdf/printableImage'
import { pickAttachedPicture } from '@/document/upload/pickPortrait'
import { UserCacheService } from '@/user/data/UserCacheService'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { mayWrite } from '@/group/mayWrite'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { importantMessagePdf, type ImportantMessage, type Sender } from './importantMessagePdf'
import { reportFailure } from '@/ui/modal/reportFailure'
import { tellImpossible } from '@/ui/modal/tellIfImpossible'

/** The file's name, which stands in the chat: a picture can come without words. */
const nameOf = ({ subject }: ImportantMessage) => subject || t('common.label.image')

async function loadSender(): Promise<Sender> {
  // A picture that fails to load is reported and becomes `undefined`, so the page can still be
  // made without it.
  const picture = async (load: Promise<string | undefined>) =>
    printableImage(await load.catch((error) => void reportFailure(error, 'ImportantMessageController: No image')))
  // The three load side by side. The user has no fallback: without a name the whole record is
  // rejected.
  const [user, logo, own] = await Promise.all([
    UserCacheService.getCurrentUser(),
    picture(PdfMakeService.loadTenantLogo()),
    picture(UserCacheService.getCurrentUserBase64Image()),
  ])
  return { displayName: user.smallProfile.userDisplayName, logo, picture: own }
}

export function useImportantMessageController(groupId: Id, closeModal: CloseModal<File>) {
  // The maker of the PDF file and the sender's record load while the user writes; a failure is told when they are
  // needed.
  PdfMakeService.init().catch(() => undefined)
  // One promise serves saving and every preview, so the record is loaded once for each opened
  // form.
  const sender = loadSender()
  // This only keeps an early failure from being an unhandled rejection; `sender` itself stays
  // rejected, and whoever awaits it gets the error.
  sender.catch(() => undefined)

  const editor = useEditor<ImportantMessage, File>({
    name: 'ImportantMessageController',
    record: { subject: '', content: '' },
    async save(message) {
      // No screen would show the message of somebody who has lost the group meanwhile: the words stay here.
      const group = await GroupCacheService.getOrLoadGroupWrapper(groupId)
      // Checked at the moment of saving, since the right to write can have gone after the form was
      // opened. No file is returned then.
      if (!group || !mayWrite(group)) return void tellImpossible()
      const { elements, images } = importantMessagePdf(message, await sender)
      return PdfMakeService.generatePdf(elements, images, nameOf(message))
    },
    closeModal,
    keep: { name: `important-message/${groupId}`, fields: ['subject', 'content'] },
  })
  const message = editor.copy

  async function showPreview() {
    const { elements, images } = importantMessagePdf(message, await sender)
    await PdfMakeService.generateAndOpenPdf(elements, images, nameOf(message))
  }

  async function uploadImage(clickEvent: Event) {
    try {
      const chosen = await pickAttachedPicture(clickEvent)
      // When nothing was chosen, an earlier picture stays.
      if (chosen) message.base64ImageUrl = await printableImage(chosen)
    } catch (error) {
      reportFailure(error, 'ImportantMessageController: Error choosing a picture', { tell: true })
    }
  }

  // A subject alone or a text alone isn't enough, but a picture is, with or without words.
  const canSend = computed(() => Boolean((message.subject && message.content) || message.base64ImageUrl))
  return { editor, message, canSend, showPreview, uploadImage }
}
