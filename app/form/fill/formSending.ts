import * as unfinishedUploads from '@/document/upload/unfinishedUploads'
import { appEvents } from '@/shell/events'
import { createOutbox } from '@/shell/outbox/createOutbox'
import type { Id } from '@/shell/records'
import type { FormAction, FormInstance } from '../data/Form'
import { unsentForms, type UnsentForm } from '../data/unsentForms'
import type { FormDraft } from './formDraft'

declare module '@/shell/events' {
  interface AppEvents {
    /** A form was sent, completed or rejected: lists that hold it are old. */
    'form-questions-answered': SentForm | undefined
  }
}

export interface SentForm {
  formId: Id
  templateId: Id
  /** The state that the form has reached. */
  flowState: FormInstance['flowState']
  /** Only its author got the form; the answers are to be gone on with in a new one. */
  isPreviewForm: boolean
}

export function tellSent(formId: Id, { templateId, flowState }: FormInstance, isPreviewForm = false) {
  appEvents.send('form-questions-answered', { formId, templateId, flowState, isPreviewForm })
}

async function deliver(unsent: UnsentForm, isOver: () => boolean) {
  const { cmId: formId, form, action } = unsent
  const [{ openFormDraft }, { tellWritten }] = await Promise.all([import('./formDraft'), import('./tellStep')])
  const draft = openFormDraft(form)
  // After a restart its photos come back a moment later.
  if (!draft.uploads && unfinishedUploads.areFor(formId))
    throw Object.assign(new Error('The form waits for its files'), { status: 0 })
  const sent = await draft.passOn(action, () => !isOver() && unsentForms.has(unsent))
  if (!sent) return undefined
  tellSent(formId, sent)
  tellWritten(sent.flowState, draft.form)
  return sent
}

const outbox = createOutbox(unsentForms, deliver)

/** It doesn't go out without its file: its writer decides. */
function fileLost(formId: Id) {
  const unsent = unsentForms.find(formId)
  if (unsent) unsentForms.change(unsent, { hasFailed: true, isCutOff: false })
}

/** Its user goes on writing in it, or has deleted it. */
function takeBack(formId: Id) {
  const unsent = unsentForms.find(formId)
  if (unsent) unsentForms.remove(unsent)
}

/** Sends forms on their way, one after the other, whatever their users do meanwhile. */
export const formSending = {
  start() {
    outbox.start()
    appEvents.on('form:file-lost', ({ formId }) => fileLost(formId))
    appEvents.on('form:deleted', ({ formId }) => takeBack(formId))
  },
  /** Resolves with nothing when it takes longer: the form waits, and follows by itself. */
  send(draft: FormDraft, action: FormAction) {
    const sending = outbox.send({ cmId: draft.form.id, form: draft.stored(), action })
    void draft.flush() // who opens the form meanwhile finds this draft
    return draft.isOutOfReach ? Promise.resolve(undefined) : sending
  },
  takeBack,
}
