import { fromBottom, fromRight } from '@/ui/modal/ZvModalService'
import type { FormTemplate, FormTemplateWrapper, FormType, FormWrapper, MultipleIdValueWrapper } from './data/Form'

export interface SendingDetails {
  formTemplateWrapper: FormTemplateWrapper
  multipleIdValueWrapper: MultipleIdValueWrapper
}

export interface EditTemplateParameters {
  /** Absent for a new one, which needs its kind. */
  formTemplate?: FormTemplate
  type?: FormType
}
export type EditTemplateResult = 'form_template_updated_or_created' | 'form_template_deleted'

export const dialogs = {
  /** A form to be filled in or processed; `FormCacheService.showAnswerInput` opens it. */
  showFormInstanceAnswerInput: fromRight<{ assignedFormWrapper: FormWrapper }>(
    () => import('./fill/FormAnswerInput.vue'),
  ),
  /* What was answered; `FormCacheService.showDetails` opens the right one. */
  showFormAnswerDetails: fromRight<{ formTemplateWrapper: FormTemplateWrapper; formWrapper: FormWrapper }>(
    () => import('./details/FormAnswerDetails.vue'),
  ),
  showCampaignAnswerDetails: fromRight<SendingDetails>(() => import('./details/SendingDetails.vue')),
  showSurveyAnswerDetails: fromRight<SendingDetails>(() => import('./details/SurveyAnswerDetails.vue')),
  /* For administrators. */
  showAddOrEditFormTemplate: fromBottom<EditTemplateParameters, EditTemplateResult>(
    () => import('./template/EditTemplate.vue'),
  ),
  /** On top of the editor: gives back the template with its new settings. */
  showFormTemplateSettings: fromBottom<{ formTemplate: FormTemplate }, FormTemplate>(
    () => import('./template/TemplateSettings.vue'),
  ),
}
