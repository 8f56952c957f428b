import { coming, fromRight } from '@/ui/modal/ZvModalService'
import type { FormTemplateWrapper, FormWrapper, MultipleIdValueWrapper } from './data/Form'

interface SendingDetails {
  formTemplateWrapper: FormTemplateWrapper
  multipleIdValueWrapper: MultipleIdValueWrapper
}

export const dialogs = {
  /** A form to be filled in or processed; `FormCacheService.showAnswerInput` opens it. */
  showFormInstanceAnswerInput: fromRight<{ assignedFormWrapper: FormWrapper }>(
    () => import('./fill/FormAnswerInput.vue'),
  ),
  /* What was answered; `FormCacheService.showDetails` opens the right one. */
  showFormAnswerDetails: coming<{ formTemplateWrapper: FormTemplateWrapper; formWrapper: FormWrapper }>(),
  showCampaignAnswerDetails: coming<SendingDetails>(),
  showSurveyAnswerDetails: coming<SendingDetails>(),
}

type Rows = typeof dialogs
declare module '@/ui/modal/ZvModalService' {
  interface Dialogs extends Rows {}
}
