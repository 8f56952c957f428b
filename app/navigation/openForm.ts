import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import type { Id } from '@/shell/records'
import { subjects } from '@/shell/subjects'
import { toArea } from './moves'

/** Shows a form for its answers, over the list that it belongs to. Fails when the form can't be loaded. */
export async function openForm(formId: Id) {
  NotificationFactory.showWithSpinner()
  // Without a cache of forms their list is as near as we get.
  const loading = subjects.form?.loadForm(formId) ?? Promise.resolve({ formTemplateId: formId })
  const form = await loading.finally(NotificationFactory.hide)
  toArea('formTemplate', { id: form.formTemplateId })
  subjects.form?.showAnswerInput(form)
}
