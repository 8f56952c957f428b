import { createWaitingItems, type Waiting } from '@/shell/outbox/waitingItems'
import type { Id } from '@/shell/records'
import { UNSENT_FORMS } from '@/shell/storage/keys'
import { isFormKept } from '@/ui/modal/keptForm'
import type { FormAction, FormInstance } from './Form'

/** A form that its user has sent on its way and the server doesn't have yet. Its number is the form's id. */
export interface UnsentForm extends Waiting {
  /** As the server has it: what was written since lies with the form's draft. */
  form: FormInstance
  action: FormAction
}

export const unsentForms = createWaitingItems<UnsentForm>({
  key: UNSENT_FORMS,
  isWhole: ({ form, action }) => form?.items && action,
  placeOf: ({ form }) => form.templateId,
})

/** Whether a form goes out by itself: until then nobody writes in it. */
export function isWaiting(formId: Id) {
  const unsent = unsentForms.find(formId)
  return Boolean(unsent && !unsent.hasFailed)
}

/** Under this name the browser keeps what the server doesn't have yet of a form, for each of its stages. */
export const keptNameOf = ({ id, flowState }: Pick<FormInstance, 'id' | 'flowState'>) => `form/${id}/${flowState}`

/** Whether only this browser knows what was written in a form. */
export const isWrittenHere = (form: FormInstance) => Boolean(unsentForms.find(form.id)) || isFormKept(keptNameOf(form))
