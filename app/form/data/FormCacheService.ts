import { caches } from '@/shell/caches'
import { appEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { subjects } from '@/shell/subjects'
import { ZvTaskPoolService } from '@/shell/update/ZvTaskPoolService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { nameOf } from '@/user/custom-fields/customFields'
import type { FlowState, FormTemplate, FormWrapper } from './Form'
import { formAssignments } from './formAssignments'
import { formDefaults } from './formDefaults'
import { formDialogs } from './formDialogs'
import { formInstances } from './formInstances'
import { formSteps } from './formSteps'
import { formTemplateEditing } from './formTemplateEditing'
import { formTemplates } from './formTemplates'
import { formTemplateStore, wrapTemplate } from './formTemplateStore'
import { formWrappers } from './formWrappers'

const INTERVAL = 90_000
/** After the other tasks that the same moment starts. */
const INTERVAL_DELAY = 4000
const FIRST_REFRESH = 12_000

const TASK = 'form_templates_load_form_templates'

function reset() {
  formTemplates.forget()
  formAssignments.reset()
  formTemplateStore.reset()
}

/** A failure is reported where it happens, and the loading state shows it. Visitors only load for the form that they open. */
const refresh = async () => {
  if (UserService.signedIn()) await formTemplates.refresh().catch(() => undefined)
}

function clearCache() {
  reset()
  return refresh()
}

/** What is told when a form reaches a state. */
function getStateMessage(flowState: FlowState, { type, stateMessages }: Pick<FormTemplate, 'type' | 'stateMessages'>) {
  const own = flowState === 'INIT' ? undefined : stateMessages[flowState]
  return nameOf(own ?? {}) || t(`form-template-settings.default.confirmation_messages.${type}.${flowState}`)
}

/** What other parts of the app ask of forms. */
function answerOthers() {
  const { find, visible, changed } = formTemplateStore
  subjects.form = {
    templateOf(templateId) {
      const wrapper = find(templateId)
      return wrapper && { name: wrapper.formDisplayName, type: wrapper.formTemplate.type }
    },
    isUnread: (templateId) => Boolean(find(templateId)?.badges?.sum),
    showForm: formDialogs.showForm,
    async loadForm(formId) {
      const wrapper = await formInstances.loadForm(formId)
      return { formTemplateId: wrapper.form.templateId, wrapper }
    },
    showAnswerInput: ({ wrapper }) => formDialogs.showAnswerInput(wrapper as FormWrapper),
    badges: { wrappers: visible, wrappersChanged: changed, getBadgeCountSum: formTemplates.getBadgeCountSum },
  }
  caches.FormCacheService = { clearCache }
}

function start() {
  const restored = formTemplateStore.restore()
  formAssignments.restore()
  ZvUpdateService.onStartup('form-templates', () =>
    restored ? ZvUpdateService.callWithDelayAndLowPrio(TASK, FIRST_REFRESH, refresh) : refresh(),
  )
  ZvUpdateService.onSignInAndSignOut(
    'form-templates',
    () => ZvTaskPoolService.runWithHighPrio(`${TASK}_after_signin`, refresh),
    reset,
  )
  ZvUpdateService.onInterval(
    'form-templates',
    () => ZvUpdateService.callWithDelayAndLowPrio(`${TASK}_interval`, INTERVAL_DELAY, refresh),
    INTERVAL,
  )
  ZvUpdateService.onChangedLanguage('form-templates', formTemplateStore.translate)
  appEvents.on('userprofile:changed-own-userprofile', refresh)
  appEvents.on('tenant-properties:updated', refresh)
  appEvents.on('form-template:new', refresh)
  appEvents.on('menu:refresh', refresh)
  answerOthers()
}

/**
 * Templates, forms and sendings of the user. Everything that begins with "get" is live: templates and computed values
 * follow it. Visitors have the templates of the public area.
 */
export const FormCacheService = {
  start,
  clearCache,

  /** Those that the user sees, in their order. */
  getCachedFormTemplateWrappers: formTemplateStore.visible,
  /** For `listState`. */
  getFormTemplatesLoadingState: formTemplateStore.state,
  getCachedFormTemplateWrapper: formTemplateStore.find,
  existsCachedForm: (templateId: Id) => Boolean(formTemplateStore.find(templateId)),
  findFormTemplateWrapper: formTemplates.findFormTemplateWrapper,
  refreshFormTemplates: formTemplates.refresh,
  markFormTemplateAsFavorite: formTemplates.markFormTemplateAsFavorite,
  getBadgeCountSum: formTemplates.getBadgeCountSum,

  /** The forms that wait for the user, the newest first. */
  getFormAssignments: formAssignments.list,
  getFormAssignmentsLoadingState: formAssignments.loadingState,
  refreshFormAssignments: formAssignments.refresh,

  ...formInstances,
  ...formSteps,
  ...formDialogs,
  initForm: formWrappers.initForm,
  initHistoryUsers: formWrappers.initHistoryUsers,
  initMultipleIdValue: formWrappers.initMultipleIdValue,
  getStateMessage,

  ...formTemplateEditing,
  initFormTemplateWrapperForAppAdminArea: wrapTemplate,
  ...formDefaults,
}
