import type { Id } from '@/shell/records'
import { subjects, userServices } from '@/shell/subjects'
import { toArea } from './moves'
import { withSpinner } from '@/ui/modal/withSpinner'

/** Shows a form for its answers, over the list that it belongs to. Fails when the form can't be loaded. */
export async function openForm(formId: Id) {
  await userServices.started
  const forms = subjects.form
  if (!forms) throw new Error('Forms are not there yet.')
  const form = await withSpinner(() => forms.loadForm(formId))
  toArea('formTemplate', { id: form.formTemplateId })
  forms.showAnswerInput(form)
}
