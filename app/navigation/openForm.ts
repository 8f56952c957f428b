import type { Id } from '@/shell/records'
import { subjects, userServices } from '@/shell/subjects'
import { reachArea } from './moves'
import { withSpinner } from '@/ui/modal/withSpinner'

/** Shows a form for its answers, over the list that it belongs to. Fails when the form can't be loaded. */
export async function openForm(formId: Id) {
  await userServices.started
  const forms = subjects.form
  if (!forms) throw new Error('Forms are not there yet.')
  const form = await withSpinner(() => forms.loadForm(formId))
  // The way out of the console closes all dialogs.
  await reachArea('formTemplate', { id: form.formTemplateId })
  forms.showAnswerInput(form)
}
