import { coming, fromRight } from '@/ui/modal/ZvModalService'
import type { FormTemplate, FormTemplateWrapper, FormWrapper, MultipleIdValueWrapper } from './data/Form'

export interface SendingDetails {
  formTemplateWrapper: FormTemplateWrapper
  multipleIdValueWrapper: MultipleIdValueWrapper
}

export const dialogs = {
  /** A form to be filled in or processed; `FormCacheService.showAnswerInput` opens it. */
  showFormInstanceAnswerInput: fromRight<{ assignedFormWrapper: FormWrapper }>(
    () => import('./fill/FormAnswerInput.vue'),
  ),
  /* What was answered; `FormCacheService.showDetails` opens the right one. */
  showFormAnswerDetails: fromRight<{ formTemplateWrapper: FormTemplateWrapper; formWrapper: FormWrapper }>(
    () => import('./details/FormAnswerDetails.vue'),
  ),
  showCampaignAnswerDetails: fromRight<SendingDetails>(() => import('./details/CampaignAnswerDetails.vue')),
  showSurveyAnswerDetails: fromRight<SendingDetails>(() => import('./details/SurveyAnswerDetails.vue')),
  showAddOrEditFormTemplate: coming<{ formTemplate?: FormTemplate }, string>(),
}

type Rows = typeof dialogs
declare module '@/ui/modal/ZvModalService' {
  interface Dialogs extends Rows {}
}
