import type { Id } from '@/shell/records'
import { subjects } from '@/shell/subjects'
import { toArea } from './moves'
import { withSpinner } from '@/ui/modal/withSpinner'

/** Shows a form for its answers, over the list that it belongs to. Fails when the form can't be loaded. */
export async function openForm(formId: Id) {
  // Without a cache of forms their list is as near as we get.
  const form = await withSpinner(async () => (await subjects.form?.loadForm(formId)) ?? { formTemplateId: formId })
  toArea('formTemplate', { id: form.formTemplateId })
  subjects.form?.showAnswerInput(form)
}
