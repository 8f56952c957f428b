import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { popupTexts } from '@/shell/languages/popupTexts'
import type { Id } from '@/shell/records'
import { subjects, userServices } from '@/shell/subjects'
import { reachArea } from './moves'
import { unlessLeft } from '@/ui/modal/unlessLeft'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'

function noneIfRefused(error: unknown) {
  if (!ServerErrorService.badRequest(error)) throw error
}

/**
 * Shows a form for its answers, over the list that it belongs to. False for somebody without access to it, who has been told, or who
 * hasn't waited.
 * Fails when the form can't be loaded.
 */
export async function openForm(formId: Id) {
  await userServices.started
  const forms = subjects.form
  if (!forms) throw new Error('Forms are not there yet.')
  const found = await unlessLeft(withSpinner(() => forms.loadForm(formId)).catch(noneIfRefused))
  if (!found) return false
  const form = found.loaded
  if (!form || form.isOff) {
    void ZvPopupService.alert(...popupTexts('navigation.notification.error', 'no_access_to_this_entry'))
    return false
  }
  // The form comes after the screen below: the way out of the console closes all dialogs.
  await (form.isListed ? reachArea('formTemplate', { id: form.formTemplateId }) : reachArea('dashboard'))
  forms.showAnswerInput(form)
  return true
}
