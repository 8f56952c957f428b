import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { subjects } from '@/shell/subjects'
import { isSwitchedOff } from '@/tenant/inUse'
import { whenUsed } from '@/ui/modal/whenUsed'
import { nameOf } from '@/user/custom-fields/customFields'
import type { FlowState, FormTemplate, FormType, FormWrapper } from './Form'
import * as formAssignments from './formAssignments'
import * as formDefaults from './formDefaults'
import { asksForRecipients } from './formStages'
import { formTemplates, templateCache } from './formTemplates'
import * as formTemplateUpdates from './formTemplateUpdates'
import * as formWrappers from './formWrappers'
import { generateFormWrapperInstance } from './newForm'
import { pastForms } from './pastForms'
import * as unlistedTemplates from './unlistedTemplates'

const instances = whenUsed(
  () => import('./formInstances'),
  'createForm',
  'updateForm',
  'loadForm',
  'deleteForm',
  'deleteFormWithPopup',
  'loadMyInitForm',
  'loadAllForms',
  'loadFormsWithMultipleId',
  'loadFormTemplateMultipleIds',
  'refreshStatistic',
  'loadAllFormsExport',
  'loadMultipleExport',
)
const dialogs = whenUsed(() => import('./formDialogs'), 'showAnswerInput', 'showForm', 'showDetails')

/** States that nothing is sent to: only forms are passed on, and nobody rejects a campaign. */
type Unreachable = `${FormType}.INIT` | 'survey.L2' | 'campaign.L2' | 'campaign.CANCEL'

/** The app's own words for a form that reaches a state. */
function getUsualMessage(flowState: FlowState, { type }: Pick<FormTemplate, 'type'>) {
  const usual = `${type}.${flowState}` as Exclude<`${FormType}.${FlowState}`, Unreachable>
  return t(`form-template-settings.default.confirmation_messages.${usual}`)
}

/** What somebody has written for that. A form that goes out by e-mail is completed at once, with the text for its sending. */
function getWrittenMessage(
  flowState: FlowState,
  { flowType, stateMessages }: Pick<FormTemplate, 'flowType' | 'stateMessages'>,
) {
  const sent = flowType === 'LEVEL_ZERO' && nameOf(stateMessages.L1)
  return sent || nameOf((flowState !== 'INIT' && stateMessages[flowState]) || {})
}

const getStateMessage = (flowState: FlowState, template: Pick<FormTemplate, 'type' | 'flowType' | 'stateMessages'>) =>
  getWrittenMessage(flowState, template) || getUsualMessage(flowState, template)

function start() {
  formAssignments.restore()
  formTemplateUpdates.start()
  answerOthers()
}

/** What other parts of the app ask of forms. */
function answerOthers() {
  const { find, findOrLoad, visible, getBadgeCountSum } = formTemplates
  subjects.form = {
    templateOf: pastForms.templateOf,
    isUnread: (templateId) => Boolean(find(templateId)?.badges?.sum),
    async loadForm(formId) {
      const wrapper = await instances.loadForm(formId)
      const { templateId: formTemplateId, type } = wrapper.form
      const isListed = await findOrLoad(formTemplateId).then(Boolean, () => true)
      return { formTemplateId, isListed, isOff: isSwitchedOff(`${type}s`), wrapper }
    },
    showAnswerInput: ({ wrapper }) => dialogs.showAnswerInput(wrapper as FormWrapper),
    badges: {
      wrappers: () => [...visible(), ...unlistedTemplates.list()],
      wrappersChanged: templateCache.changed,
      getBadgeCountSum: () => ({
        ...getBadgeCountSum(),
        newBadgeCountUnlisted: unlistedTemplates.countNews(),
      }),
    },
  }
}

/**
 * Templates, forms and sendings of the user. Everything that begins with "get" is live: templates and computed values
 * follow it. Visitors have the templates of the public area.
 */
export const FormCacheService = {
  start,
  clearCache: formTemplateUpdates.clearCache,

  /** The templates that the user sees, in their order. */
  getCachedFormTemplateWrappers: formTemplates.visible,
  getCachedFormTemplateWrapper: formTemplates.find,
  existsCachedForm: (templateId: Id) => Boolean(formTemplates.find(templateId)),
  findFormTemplateWrapper: formTemplates.findOrLoad,
  refreshFormTemplates: templateCache.refresh,
  markFormTemplateAsFavorite: templateCache.markAsFavorite,

  /** The forms that wait for the user, the newest first. */
  getFormAssignments: formAssignments.list,
  getFormAssignmentsLoadingState: formAssignments.loadingState,
  refreshFormAssignments: formAssignments.refresh,
  refreshFormAssignmentsAnew: formAssignments.refreshAnew,

  generateFormWrapperInstance,
  ...instances,
  asksForRecipients,
  ...whenUsed(() => import('./formSteps'), 'doNextStepForForm', 'rejectForm'),
  ...dialogs,
  ...formWrappers,
  getStateMessage,
  getUsualMessage,
  getWrittenMessage,

  ...whenUsed(
    () => import('./formTemplateEditing'),
    'reorderFormTemplates',
    'createFormTemplate',
    'loadNewestFormTemplate',
    'updateFormTemplate',
  ),
  /** For screens that say themselves when they can't be loaded. */
  loadFormTemplatesForAdminRealm: () => templateCache.loadAll(),
  deleteFormTemplate: templateCache.remove,
  ...formDefaults,
}
