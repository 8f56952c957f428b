/*
 * Holds the state of a contact form: the text, an optional picture and the way out. Leaving raises
 * a question once the text differs from its first words or a picture is chosen. Sending checks the
 * form, hands over the mail and closes.
 */
import { computed, ref } from 'vue'
import { askBeforeLeaving } from '@/account/registration/askBeforeLeaving'
import { SendEmailService } from '@/account/support/SendEmailService'
import { pickAttachedPicture } from '@/document/upload/pickPortrait'
import { t } from '@/shell/languages/texts'
import { useForm } from '@/ui/blocks/form'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { reportFailure } from '@/ui/modal/reportFailure'

/** A message of a visitor. It leaves with the visitor's own mail app. */
export function useContactMail(firstWords: string, closeModal: CloseModal<'cancel'>) {
  const form = useForm()
  const text = ref(firstWords)
  const picture = ref<string>()
  let isSent = false // browsers ask before they open the mail app, too
  const cancel = askBeforeLeaving(
    () => closeModal('cancel'),
    () => !isSent && (text.value !== firstWords || Boolean(picture.value)),
  )

  async function choosePicture(event: Event) {
    try {
      // When the picker yields nothing, the picture chosen before stays.
      picture.value = (await pickAttachedPicture(event)) ?? picture.value
    } catch (error) {
      reportFailure(error, 'Contact mail: Error choosing a picture', { tell: true })
    }
  }

  async function send(subject: string) {
    if (!(await form.submit())) return
    // Must be set before the mail is handed over: otherwise the question about leaving would come
    // up as the mail app opens.
    isSent = true
    // Not awaited, so the form closes at once, whatever becomes of the mail.
    void SendEmailService.sendEmailWithFiles(subject, text.value, picture.value ? [picture.value] : [])
    closeModal()
  }

  return {
    form,
    text,
    errors: computed(() => ({ required: !text.value.trim() && t('common.error.required') })),
    picture,
    choosePicture,
    send,
    cancel,
  }
}
