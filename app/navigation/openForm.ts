import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import type { Id } from '@/shell/records'
import { features } from './features'
import { toArea } from './moves'

/** Shows a form for its answers, over the list that it belongs to. Fails when the form can't be loaded. */
export async function openForm(formId: Id) {
  NotificationFactory.showWithSpinner()
  const form = await features.loadForm(formId).finally(NotificationFactory.hide)
  toArea('formTemplate', { id: form.formTemplateId })
  features.showAnswerInput(form)
}
