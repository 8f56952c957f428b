import { computed, reactive, toRaw } from 'vue'
import type { Id } from '@/shell/records'
import { isListOf, storedState } from '@/shell/storage/storedState'
import { isSwitchedOff } from '@/tenant/inUse'
import { nameOf } from '@/user/custom-fields/customFields'
import { reader } from '@/content/readers'
import { shortName } from '@/ui/utilities/shortened'
import type { FormItem, FormOption, FormTemplate, FormTemplateWrapper } from './Form'

interface FormTemplateMetaData {
  /** Whose templates these are; `reader` gives it. */
  userId?: Id
  cachedFormTemplateWrappers: FormTemplateWrapper[]
  formTemplatesLoadingState:
    | 'form_templates_loading'
    | 'form_templates_refreshing'
    | 'form_templates_loaded'
    | 'form_templates_loading_error'
    | 'form_templates_refreshing_error'
}

const stored = storedState<{ metaData: FormTemplateMetaData }>({
  keys: { metaData: 'formTemplateMetaData' },
  owner: (last) => last.metaData.userId,
  isUsable: (last) => isListOf(last.metaData.cachedFormTemplateWrappers, ({ formTemplate }) => formTemplate.id),
})

const empty = (): FormTemplateMetaData => ({
  userId: undefined,
  cachedFormTemplateWrappers: [],
  formTemplatesLoadingState: 'form_templates_loading',
})
/** This object always stays the same: screens can hold it before the cache has started. */
const metaData = reactive(empty())

/** Gives back the templates of the last run, unless they were another user's; tells whether there were any. */
function restore() {
  const state = stored.restore()?.metaData
  Object.assign(metaData, state ? { ...state, formTemplatesLoadingState: 'form_templates_loaded' } : empty())
  stored.reset({ metaData })
  return state !== undefined
}

function reset() {
  Object.assign(metaData, empty())
  stored.reset({ metaData })
}

function setState(state: FormTemplateMetaData['formTemplatesLoadingState']) {
  metaData.formTemplatesLoadingState = state
  changed()
}

/** To be called after a change of a wrapper. */
const changed = () => stored.changed('metaData')

const byIndex = <T extends { index: number }>(list: T[]) => list.toSorted((a, b) => a.index - b.index)
const sorted = (options: FormOption[] | undefined) => options && byIndex(options)

/** Puts the questions and their choices in order. */
export const sortItems = <T extends { items: FormItem[] }>(record: T): T => ({
  ...record,
  items: byIndex(record.items).map((item) => ({
    ...item,
    choices: sorted(item.choices),
    rows: sorted(item.rows),
    columns: sorted(item.columns),
  })),
})

export function wrapTemplate(template: FormTemplate): FormTemplateWrapper {
  return { formTemplate: sortItems(template), formDisplayName: shortName(nameOf(template.title)), assignedForms: 0 }
}

const find = (templateId: Id | undefined) =>
  metaData.cachedFormTemplateWrappers.find(({ formTemplate }) => formTemplate.id === templateId)

/** Puts a record from the server into the template's one object; tells whether it is new. */
function merge(template: FormTemplate) {
  const held = find(template.id)
  const wrapper = wrapTemplate(template)
  if (held) Object.assign(held, { formTemplate: wrapper.formTemplate, formDisplayName: wrapper.formDisplayName })
  else metaData.cachedFormTemplateWrappers.push(wrapper)
  changed()
  return !held
}

/** Takes a complete list; tells whether there are new ones. */
function take(templates: FormTemplate[]) {
  const ids = new Set(templates.map(({ id }) => id))
  // The raw objects are stored: proxies among them would slow that down.
  const held = toRaw(metaData.cachedFormTemplateWrappers)
  metaData.cachedFormTemplateWrappers = held.filter(({ formTemplate }) => ids.has(formTemplate.id))
  metaData.userId = reader()
  return templates.map(merge).includes(true)
}

/** The templates of the kinds that the organisation uses, in the order that it has given them. */
const visible = computed(() =>
  metaData.cachedFormTemplateWrappers
    .filter(({ formTemplate }) => !isSwitchedOff(`${formTemplate.type}s`))
    .toSorted((a, b) => a.formTemplate.position - b.formTemplate.position),
)

function translate() {
  for (const wrapper of metaData.cachedFormTemplateWrappers)
    wrapper.formDisplayName = shortName(nameOf(wrapper.formTemplate.title))
  changed()
}

/** Holds the templates: one object for each. */
export const formTemplateStore = {
  restore,
  reset,
  reader: () => metaData.userId,
  setState,
  take,
  merge,
  changed,
  translate,
  all: () => metaData.cachedFormTemplateWrappers,
  visible: () => visible.value,
  find: (templateId: Id | undefined) => visible.value.find(({ formTemplate }) => formTemplate.id === templateId),
}
