import { orderOf } from '@/shell/orderOf'
import type { Id } from '@/shell/records'
import { isSwitchedOff } from '@/tenant/inUse'
import { nameOf } from '@/user/custom-fields/customFields'
import { orderedCache } from '@/content/orderedCache'
import { shortName } from '@/ui/utilities/shortened'
import type { FormItem, FormOption, FormTemplate, FormTemplateWrapper, FormType } from './Form'
import { FormDataService } from './FormDataService'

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

export const wrapTemplate = (template: FormTemplate): FormTemplateWrapper => ({
  formTemplate: sortItems(template),
  formDisplayName: shortName(nameOf(template.title)),
})

export const templateCache = orderedCache<FormTemplate, FormTemplateWrapper>({
  name: 'form_templates',
  key: 'formTemplateMetaData',
  calls: {
    load: FormDataService.loadFormTemplates,
    loadPublic: FormDataService.loadPublicFormTemplates,
    loadAll: async () => (await FormDataService.loadFormTemplatesForAdminRealm()).map(sortItems),
    create: FormDataService.createFormTemplate,
    update: FormDataService.updateFormTemplate,
    remove: FormDataService.deleteFormTemplate,
    markAsFavorite: FormDataService.markFormTemplateAsFavorite,
  },
  wrap: wrapTemplate,
  recordOf: ({ formTemplate }) => formTemplate,
  displayNameOf: ({ formDisplayName }) => formDisplayName,
  isOpen: () => false, // its page leads home by itself, and nobody who is writing there
  firstRefresh: 12_000, // the forms that wait for the user come with it
  sendOrder: (templates) => FormDataService.reorderFormTemplates(orderOf('templateId', templates)),
})

const isVisible = ({ formTemplate }: FormTemplateWrapper) => !isSwitchedOff(`${formTemplate.type}s`)
const visible = () => templateCache.list().filter(isVisible)
const ifVisible = (wrapper: FormTemplateWrapper | undefined) => (wrapper && isVisible(wrapper) ? wrapper : undefined)

/** What is new in all templates of each kind. */
function getBadgeCountSum() {
  const sumOf = (type: FormType) =>
    visible()
      .filter(({ formTemplate }) => formTemplate.type === type)
      .reduce((sum, { badges }) => sum + (badges?.sum ?? 0), 0)
  return {
    newBadgeCountForms: sumOf('form'),
    newBadgeCountCampaigns: sumOf('campaign'),
    newBadgeCountSurveys: sumOf('survey'),
  }
}

/** The templates of the kinds that the organisation uses. */
export const formTemplates = {
  /** In the order that the organisation has given them. */
  visible,
  find: (id: Id | undefined) => ifVisible(templateCache.find(id)),
  findOrLoad: async (id: Id) => ifVisible(await templateCache.findOrLoad(id)),
  getBadgeCountSum,
}
