/** What administrators do with templates. */
import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { newCmId } from '@/shell/http/newCmId'
import type { FormOption, FormTemplate, FormType, NewFormTemplate } from './Form'
import { FormDataService } from './FormDataService'
import { sortItems, templateCache } from './formTemplates'

const order: FormType[] = ['campaign', 'survey', 'form']

/** Saves the order: campaigns stand before surveys and these before forms; within each kind the given order holds. */
export const reorderFormTemplates = (templates: FormTemplate[]) =>
  templateCache.reorder(order.flatMap((type) => templates.filter((template) => template.type === type)))

/**
 * The number of a new template whose answer was lost: the next one takes its place, so that no empty draft is left
 * behind.
 */
let unanswered: string | undefined

export async function createFormTemplate(template: NewFormTemplate) {
  const cmId = (unanswered ??= newCmId())
  const created = await templateCache.create({ ...template, cmId } as NewFormTemplate as FormTemplate)
  unanswered = undefined
  // It is there all the same, also when it can't be put behind those of its kind.
  await templateCache
    .loadAll()
    .then(reorderFormTemplates)
    .catch(() => undefined)
  return sortItems(created)
}

const numbered = <T extends { index: number }>(list: T[]) => list.map((entry, index) => ({ ...entry, index }))
const numberedOptions = (options: FormOption[] | undefined) => options && numbered(options)

/** The template as the server has it now: others can have changed it. Nothing when they have deleted it. */
export const loadNewestFormTemplate = async ({ id }: { id?: Id }) =>
  (await templateCache.loadAll(true)).find((template) => template.id === id)

export function updateFormTemplate(template: FormTemplate) {
  const items = numbered(template.items).map((item) => ({
    ...item,
    choices: numberedOptions(item.choices),
    rows: numberedOptions(item.rows),
    columns: numberedOptions(item.columns),
  }))
  const saving = FormDataService.updateFormTemplate({ ...template, items })
  return templateCache.write(saving, 'changing one', UserService.hasRoleAdmin)
}
