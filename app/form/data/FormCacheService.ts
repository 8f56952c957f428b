import type { Id } from '@/shell/records'
import type { EmbeddedType } from '@/document/editor/imageMarks'
import type {
  FlowState,
  FlowType,
  FormExportData,
  FormInstance,
  FormItem,
  FormTemplate,
  FormTemplateWrapper,
  FormType,
  FormWrapper,
  MultipleIdValue,
  MultipleIdValueWrapper,
  NewFormTemplate,
} from './Form'

export type LoadingState =
  | 'form_templates_loading'
  | 'form_templates_refreshing'
  | 'form_templates_loaded'
  | 'form_templates_loading_error'
  | 'form_templates_refreshing_error'

/** Everything that starts with "get" is live: templates and computed values follow it. */
interface FormCache {
  start(): void
  clearCache(): Promise<unknown>

  /* Templates that the user sees, in their order; visitors see those of the public area. */
  getCachedFormTemplateWrappers(): FormTemplateWrapper[]
  /** For `listState`. */
  getFormTemplatesLoadingState(): LoadingState
  getCachedFormTemplateWrapper(templateId: Id): FormTemplateWrapper | undefined
  existsCachedForm(templateId: Id): boolean
  /** Waits for a load that runs, or begins one when the template isn't held; nothing when there is no such template. */
  findFormTemplateWrapper(templateId: Id): Promise<FormTemplateWrapper | undefined>
  refreshFormTemplates(): Promise<FormTemplateWrapper[]>
  markFormTemplateAsFavorite(wrapper: FormTemplateWrapper): Promise<void>
  getBadgeCountSum(): { newBadgeCountForms: number; newBadgeCountCampaigns: number; newBadgeCountSurveys: number }

  /* Forms that wait for the user, the newest first. */
  getFormAssignments(): FormWrapper[]
  getFormAssignmentsLoadingState(): 'form_assignments_loading' | 'form_assignments_loaded' | 'form_assignments_error'
  refreshFormAssignments(): Promise<void>

  /* One form */
  /** A new form that the server doesn't have yet (its id is empty); nothing when the template isn't held. */
  generateFormWrapperInstance(templateId: Id): FormWrapper | undefined
  createForm(form: FormInstance): Promise<FormWrapper>
  createPublicForm(form: FormInstance): Promise<FormWrapper>
  /** Fails with the text "form_probably_already_sent" when it has left the user's hands. */
  updateForm(form: FormInstance): Promise<FormWrapper>
  updatePublicForm(form: FormInstance): Promise<FormWrapper>
  loadForm(formId: Id): Promise<FormWrapper>
  /** The user's draft of a template. */
  loadMyInitForm(templateId: Id): Promise<FormWrapper | undefined>
  deleteForm(formId: Id): Promise<'deleted'>
  /** Nothing when the user has said no. Also takes the `refId` of a sending. */
  deleteFormWithPopup(formId: Id): Promise<'deleted' | undefined>
  /** Chooses recipients, saves and sends; nothing when the user has left a dialog or the save has failed. */
  doNextStepForForm(form: FormInstance, preview?: boolean, publicArea?: boolean): Promise<FormInstance | undefined>
  /** Nothing when the user has said no. */
  rejectForm(form: FormInstance): Promise<FormInstance | undefined>

  /* Lists */
  loadAllForms(template: FormTemplate): Promise<FormWrapper[]>
  loadFormTemplateMultipleIds(templateId: Id): Promise<MultipleIdValueWrapper[]>
  loadFormsWithMultipleId(templateId: Id, refId: Id): Promise<FormWrapper[]>
  loadAllFormsExport(templateId: Id): Promise<FormExportData>
  loadMultipleExport(templateId: Id, refId: Id): Promise<FormExportData>

  /* What screens show of it */
  initForm(form: FormInstance, loadDoneAndCancelUsers?: boolean): FormWrapper
  initHistoryUsers(wrapper: FormWrapper, loadDoneAndCancelUsers?: boolean): Promise<void>
  initMultipleIdValue(value: MultipleIdValue): MultipleIdValueWrapper
  /** What is told when a form reaches a state. */
  getStateMessage(flowState: FlowState, record: Pick<FormTemplate, 'type' | 'stateMessages'>): string
  showAnswerInput(wrapper: FormWrapper): Promise<void>
  /** Loads a form and opens it for its answers. */
  showForm(templateId: Id, formId: Id): Promise<void>
  showDetails(template: FormTemplateWrapper, form?: FormWrapper, sending?: MultipleIdValueWrapper): Promise<void>
  /** Opens the pictures of a description, as it is shown, at one of them. */
  showEmbeddedFullscreenImage(
    galleryId: Id,
    description: string,
    types: EmbeddedType[],
    isPublicArea?: boolean,
  ): Promise<void>

  /* For the administration */
  loadFormTemplatesForAdminRealm(): Promise<FormTemplate[]>
  initFormTemplateWrapperForAppAdminArea(template: FormTemplate): FormTemplateWrapper
  createFormTemplate(template: NewFormTemplate): Promise<FormTemplate>
  updateFormTemplate(template: FormTemplate): Promise<FormTemplateWrapper[]>
  deleteFormTemplate(template: FormTemplate): Promise<unknown>
  reorderFormTemplates(templates: FormTemplate[]): Promise<FormTemplateWrapper[]>
  getDefaultConfigForNewTemplate(type: FormType): NewFormTemplate
  getDefaultEmptyField(type: FormType, flowType: FlowType): FormItem
}

/** The form templates, forms and sendings of the user. */
export const FormCacheService = { start() {} } as FormCache
