import { appEvents } from '@/shell/events'
import type { Id } from '@/shell/records'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import type { FlowState, FormInstance } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'
import type { FormDraft } from './formDraft'

declare module '@/shell/events' {
  interface AppEvents {
    /** A form was sent, completed or rejected: lists that hold it are old. */
    'form-questions-answered': undefined
  }
}

export interface SentForm {
  formId: Id
  templateId: Id
  /** The state that the form has reached. */
  flowState: FlowState
  /** Only its author got the form; the answers are to be gone on with in a new one. */
  isPreviewForm: boolean
}

interface StepOptions {
  draft: () => FormDraft
  isPublic: () => boolean
  /** Hands over what an editor still holds back. */
  flush: () => Promise<unknown>
  /** Whether everything is answered; what isn't is marked. */
  isComplete: () => Promise<boolean>
  onSent: (sent: SentForm) => void
  onDeleted: () => void
}

/** What the buttons under a form do. */
export function useFormSteps({ draft, isPublic, flush, isComplete, onSent, onDeleted }: StepOptions) {
  /** A step is on its way. The buttons stay enabled meanwhile: a disabled one would lose the keyboard. */
  let isBusy = false

  async function take(
    step: (form: FormInstance) => Promise<FormInstance | undefined>,
    { isPreviewForm = false, isRejection = false } = {},
  ) {
    if (isBusy) return
    isBusy = true
    try {
      const { form, send } = draft()
      const answer = await send(() => step(form), isRejection).catch(() => undefined) // the user has been told
      if (!answer) return
      const { templateId, flowState } = answer
      onSent({ formId: form.id, templateId, flowState, isPreviewForm })
      appEvents.send('form-questions-answered')
    } finally {
      isBusy = false
    }
  }

  async function submitForm() {
    await flush()
    if (await isComplete()) await take((form) => FormCacheService.doNextStepForForm(form, false, isPublic()))
  }

  async function sendPreviewToMyself() {
    await flush()
    await take((form) => FormCacheService.doNextStepForForm(form, true), { isPreviewForm: true })
  }

  async function deletePreview() {
    try {
      const { form, send } = draft()
      if (await send(() => FormCacheService.deleteFormWithPopup(form.id, true))) onDeleted()
    } catch (error) {
      NotificationFactory.unexpectedError(error)
    }
  }

  return {
    submitForm,
    sendPreviewToMyself,
    deletePreview,
    reject: () => take(FormCacheService.rejectForm, { isRejection: true }),
  }
}
