/*
 * Opens the dialogs in which a form is filled in or its answers are looked at. A form known only
 * by its id is loaded first and then takes the same path as one whose wrapper is at hand. Each
 * dialog goes through `openDialog` together with a text for its failure, and the functions wait
 * for that call. Marking a form as read runs beside the dialog and doesn't hold it up.
 */
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { popupTexts } from '@/shell/languages/popupTexts'
import type { Id } from '@/shell/records'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { openDialog } from '@/ui/modal/openDialog'
import { reportFailure } from '@/ui/modal/reportFailure'
import { unlessLeft } from '@/ui/modal/unlessLeft'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { FormTemplateWrapper, FormWrapper, MultipleIdValueWrapper } from './Form'
import { FormDataService } from './FormDataService'
import * as formInstances from './formInstances'

const READ_AFTER = 1000

/**
 * Catches its own failure: it runs from a delayed call that `showAnswerInput` doesn't wait for, so
 * no caller there could handle one.
 */
async function markAsRead(formId: Id) {
  try {
    await FormDataService.markFormAsRead(formId)
  } catch (error) {
    reportFailure(error, 'FormCacheService: Error marking form as read')
  }
}

/** Opens a form to be filled in or processed. The sender of a campaign or survey learns that it was opened. */
export async function showAnswerInput(wrapper: FormWrapper) {
  const { id, config, flowState, assignedToMe } = wrapper.form
  // Holds only for a recipient who still has to answer: a sender's draft in INIT, a form at a
  // later stage or one assigned to somebody else isn't marked.
  if (config.multiple && flowState === 'L1' && assignedToMe)
    ZvUpdateService.callWithDelay('form_read', READ_AFTER, () => markAsRead(id))
  const dialog = ZvModalService.showFormInstanceAnswerInput({ assignedFormWrapper: wrapper })
  await openDialog(dialog, 'FormCacheService: Close modal-answers-input modal with error')
}

/** Loads a form and opens it. */
export async function showForm(formId: Id) {
  try {
    // Without a form, nothing opens and nobody is told.
    const form = await unlessLeft(withSpinner(() => formInstances.loadForm(formId)))
    if (form) await showAnswerInput(form.loaded)
  } catch (error) {
    // A form that can't be found gets a text of its own below, as it can have been deleted since
    // the user was pointed to it. Other failures, also those from opening the dialog, end here.
    if (!ServerErrorService.notFound(error)) return NotificationFactory.unexpectedError(error)
    await ZvPopupService.alert(...popupTexts('mynotifications.popup', 'does_not_exist_anymore'))
  }
}

/** Opens what was answered: a form, or a sending of a campaign or survey. */
export async function showDetails(
  formTemplateWrapper: FormTemplateWrapper,
  formWrapper?: FormWrapper,
  multipleIdValueWrapper?: MultipleIdValueWrapper,
) {
  const open = () => {
    // The type of the template decides which optional argument is needed: `formWrapper` for a
    // form, `multipleIdValueWrapper` for a campaign or survey. The `!` only quiets the type check,
    // so callers must pass the right one.
    if (formTemplateWrapper.formTemplate.type === 'form')
      return ZvModalService.showFormAnswerDetails({ formTemplateWrapper, formWrapper: formWrapper! })
    const sending = { formTemplateWrapper, multipleIdValueWrapper: multipleIdValueWrapper! }
    return formTemplateWrapper.formTemplate.type === 'campaign'
      ? ZvModalService.showCampaignAnswerDetails(sending)
      : ZvModalService.showSurveyAnswerDetails(sending)
  }
  await openDialog(open(), 'FormCacheService: Close form-answers-details modal with error')
}
