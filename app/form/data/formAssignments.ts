/** The forms that wait for the user. */
import { computed, reactive, toRaw } from 'vue'
import { appEvents } from '@/shell/events'
import { sameSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { singleFlight } from '@/shell/singleFlight'
import { isListOf, storedState } from '@/shell/storage/storedState'
import type { Id } from '@/shell/records'
import { isInUse } from '@/tenant/inUse'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { FormInstance, FormWrapper } from './Form'
import { FormDataService } from './FormDataService'
import { templateCache } from './formTemplates'
import * as formWrappers from './formWrappers'
import { newestFirst } from './formWrappers'
import * as unlistedTemplates from './unlistedTemplates'

type LoadingState = 'form_assignments_loading' | 'form_assignments_loaded' | 'form_assignments_loading_error'

const state = reactive({
  wrappers: [] as FormWrapper[],
  loadingState: 'form_assignments_loading' as LoadingState,
})
/** The user's own draft of each template, as the server had it last: without a line they go on with that. */
let drafts: Record<Id, FormInstance> = {}

const stored = storedState<{
  assigned: { userId?: Id | null; forms: FormInstance[]; drafts?: Record<Id, FormInstance> }
}>({
  keys: { assigned: 'formAssignments' },
  owner: ({ assigned }) => assigned.userId,
  isUsable: ({ assigned }) => isListOf(assigned.forms, ({ id, items, histories }) => id && items && histories),
})
function save() {
  const forms = state.wrappers.map(({ form }) => toRaw(form))
  stored.reset({ assigned: { userId: UserService.getUserId(), forms, drafts } })
}

/** Gives back the forms of the last run: the start page has them at once. */
export function restore() {
  const left = stored.restore()?.assigned
  state.wrappers = left?.forms.map((form) => formWrappers.initForm(form)) ?? []
  drafts = left?.drafts ?? {}
}

const visible = computed(() => state.wrappers.filter(({ form }) => isInUse(`${form.type}s`)))

function countPerTemplate() {
  for (const wrapper of templateCache.list())
    wrapper.assignedForms = state.wrappers.filter(({ form }) => form.templateId === wrapper.formTemplate.id).length
  templateCache.changed()
}

/** Loads the forms. Wrappers stay the same, so that screens that hold one see its new state. */
const loads = singleFlight(async (isOver) => {
  try {
    const forms = await sameSession(FormDataService.loadFormAssignments())
    const held = new Map(state.wrappers.map((wrapper) => [wrapper.form.id, wrapper]))
    state.wrappers = forms
      .map((form) => formWrappers.initForm(form, false, held.get(form.id)))
      .toSorted((a, b) => newestFirst(a.formL1At, b.formL1At) || newestFirst(a.formStartAt, b.formStartAt))
    const isFirst = state.loadingState === 'form_assignments_loading'
    state.loadingState = 'form_assignments_loaded'
    save()
    countPerTemplate()
    if (unlistedTemplates.take(forms, !isFirst)) appEvents.send('refresh-badges')
  } catch (error) {
    if (isOver()) return
    reportFailure(error, 'FormCacheService: Error loading form assignments')
    state.loadingState = 'form_assignments_loading_error'
  }
})

export function reset() {
  loads.forget()
  unlistedTemplates.reset()
  state.wrappers = []
  drafts = {}
  state.loadingState = 'form_assignments_loading'
  save()
}

/** Takes over a form that was saved: whoever opens it again from the list finds the new answers. One that was sent on goes. */
export function take(form: FormInstance) {
  if (form.flowState === 'INIT') drafts[form.templateId] = form
  else if (drafts[form.templateId]?.id === form.id) delete drafts[form.templateId]
  const held = state.wrappers.find((wrapper) => wrapper.form.id === form.id)
  if (held) formWrappers.initForm(form, false, held)
  if (held && !form.assignedToMe) state.wrappers = state.wrappers.filter((wrapper) => wrapper.form.id !== form.id)
  save()
  if (held && loads.isRunning()) void loads.joinNext() // its answer can be older
}

/** Marks what is new by the badges, which can come after the forms. */
export function markNews() {
  for (const wrapper of state.wrappers)
    Object.assign(wrapper, formWrappers.newsOf(wrapper.form.templateId, wrapper.form.id))
}

export const list = () => visible.value
export const loadingState = () => state.loadingState
/** Never fails: the loading state tells. */
export const refresh = () => loads.join()
/** For a call after a change: a load that runs may not know of it yet. */
export const refreshAnew = () => loads.joinNext()
export const draftOf = (templateId: Id): FormInstance | undefined => drafts[templateId]
/** A form in which the user can write, as far as it is here. */
export const find = (formId: Id) =>
  [...state.wrappers.map(({ form }) => form), ...Object.values(drafts)].find(({ id }) => id === formId)
