import { computed, onActivated, onMounted, ref, watch } from 'vue'
import { appEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import { watchSession } from '@/shell/session/sameSession'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import type { FormInstance } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'
import type { SendForm } from '../data/formSteps'
import { isWaiting, unsentForms } from '../data/unsentForms'
import type { FormDraft } from './formDraft'
import { formSending, tellSent, type SentForm } from './formSending'
import { tellWritten } from './tellStep'

interface StepOptions {
  draft: () => FormDraft
  isPublic: () => boolean
  /** False for a page that is kept while another one shows. */
  isInSight: () => boolean
  /** Hands over what an editor still holds back. */
  flush: () => Promise<unknown>
  /** Whether everything is answered; what isn't is marked. */
  isComplete: () => Promise<boolean>
  onSent: (sent: SentForm) => void
  /** It takes longer than people wait, and follows by itself. */
  onWaiting: () => void
  onDeleted: () => void
}

/** What the buttons under a form do. */
export function useFormSteps({ draft, isPublic, isInSight, flush, isComplete, ...host }: StepOptions) {
  /** A step is on its way. The buttons stay enabled meanwhile: a disabled one would lose the keyboard. */
  const isBusy = ref(false)
  /** The server didn't take the form when its writer was elsewhere. */
  const wasRefused = ref(false)
  const unsent = computed(() => unsentForms.find(draft().form.id))

  /** A form that the server doesn't take is its writer's again as soon as they see it. */
  function seeRefusal() {
    if (isBusy.value || !unsent.value?.hasFailed || !isInSight()) return
    wasRefused.value = true
    takeBack()
    void draft().refresh() // it can have gone on meanwhile
  }
  const takeBack = () => formSending.takeBack(draft().form.id)
  watch(() => unsent.value?.hasFailed, seeRefusal)
  onMounted(seeRefusal)
  // Who gets it is chosen at its end, when the line can be lost.
  onMounted(
    () =>
      FormCacheService.asksForRecipients(draft().form) &&
      import('@/ui/choose-element/ChooseElement.vue').catch(() => undefined),
  )
  onActivated(seeRefusal)

  appEvents.use('form-questions-answered', (sent) => {
    if (sent?.formId === draft().form.id) host.onSent(sent)
  })

  /** What takes longer than people wait follows by itself. */
  const sendLater: SendForm = (action) => formSending.send(draft(), action)
  /** Of visitors nothing is stored here, and the writer of a preview goes on with it: they wait. */
  const sendNow: SendForm = async (action) => {
    const { form, passOn } = draft()
    const sent = await passOn(action)
    if (sent) tellSent(form.id, sent, action.preview)
    if (sent && !isPublic()) tellWritten(sent.flowState, form)
    return sent
  }

  async function take(step: (form: FormInstance) => Promise<FormInstance | undefined>, isRejection = false) {
    if (isBusy.value) return
    isBusy.value = true
    wasRefused.value = false
    const { form, send } = draft()
    await send(() => step(form), isRejection).catch(() => undefined)
    if (unsent.value?.hasFailed) takeBack() // the user has been told
    isBusy.value = false
    if (!isWaiting(form.id)) return
    NotificationFactory.info(t('messages.label.waits_to_be_sent'))
    host.onWaiting()
  }

  async function submitForm() {
    const isOver = watchSession()
    await flush()
    const send = isPublic() ? sendNow : sendLater
    if ((await isComplete()) && !isOver())
      await take((form) => FormCacheService.doNextStepForForm(form, false, isPublic(), send))
  }

  async function sendPreviewToMyself() {
    await flush()
    await take((form) => FormCacheService.doNextStepForForm(form, true, false, sendNow))
  }

  async function deletePreview() {
    try {
      const { form, send } = draft()
      if (await send(() => FormCacheService.deleteFormWithPopup(form.id, true))) host.onDeleted()
    } catch (error) {
      NotificationFactory.unexpectedError(error)
    }
  }

  return {
    /** The form as it waits to be sent. */
    waiting: computed(() => (isBusy.value || unsent.value?.hasFailed ? undefined : unsent.value)),
    wasRefused,
    takeBack,
    submitForm,
    sendPreviewToMyself,
    deletePreview,
    reject: () => take((form) => FormCacheService.rejectForm(form, sendLater), true),
  }
}
