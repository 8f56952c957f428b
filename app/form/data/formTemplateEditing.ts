import { orderOf } from '@/shell/orderOf'
import type { Id } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'
import { newCmId } from '@/shell/http/newCmId'
import { reportAdminFailure } from '@/ui/modal/reportAdminFailure'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { FormOption, FormTemplate, FormType, NewFormTemplate } from './Form'
import { FormDataService } from './FormDataService'
import { formTemplates } from './formTemplates'
import { sortItems } from './formTemplateStore'

/**
 * Waits for something that follows a change. It fails nothing: what the server has done is done, and the failure is
 * reported there.
 */
const follow = (work: Promise<unknown>) => work.then(undefined, () => undefined)

const order: FormType[] = ['campaign', 'survey', 'form']

async function request<T>(answer: Promise<T>, failure: string, tell = true) {
  try {
    return await sameSession(answer)
  } catch (error) {
    const logText = `FormCacheService: ${failure}`
    if (tell) await reportAdminFailure(error, logText)
    else reportFailure(error, logText)
    throw error
  }
}

/** Every template of the organisation, drafts too, in their order. */
async function loadAll(tell: boolean) {
  const answer = FormDataService.loadFormTemplatesForAdminRealm()
  const templates = await request(answer, 'Error loading form templates for admin realm', tell)
  return templates.map(sortItems).toSorted((a, b) => a.position - b.position)
}
/** The templates for screens that say themselves when they can't be loaded. */
const loadFormTemplatesForAdminRealm = () => loadAll(false)

/** Saves the order: campaigns stand before surveys and these before forms; within each kind the given order holds. */
async function reorderFormTemplates(templates: FormTemplate[]) {
  const sorted = order.flatMap((type) => templates.filter((template) => template.type === type))
  sorted.forEach((template, index) => (template.position = index + 1))
  await request(FormDataService.reorderFormTemplates(orderOf('templateId', sorted)), 'Error reordering formTemplates')
  return formTemplates.refresh()
}

/**
 * The number of a new template whose answer was lost: the next one takes its place, so that no empty draft is left
 * behind.
 */
let unanswered: string | undefined

async function createFormTemplate(template: NewFormTemplate) {
  const others = await loadAll(true)
  const cmId = (unanswered ??= newCmId())
  const created = await request(
    FormDataService.createFormTemplate({ ...template, cmId, position: others.length + 1 }),
    'Error creating formTemplate',
  )
  unanswered = undefined
  await follow(reorderFormTemplates([...others.filter(({ id }) => id !== created.id), created]))
  return sortItems(created)
}

const numbered = <T extends { index: number }>(list: T[]) => list.map((entry, index) => ({ ...entry, index }))
const numberedOptions = (options: FormOption[] | undefined) => options && numbered(options)

/** The template as the server has it now: others can have changed it. Nothing when they have deleted it. */
const loadNewestFormTemplate = async ({ id }: { id?: Id }) =>
  (await loadAll(true)).find((template) => template.id === id)

async function updateFormTemplate(template: FormTemplate) {
  const items = numbered(template.items).map((item) => ({
    ...item,
    choices: numberedOptions(item.choices),
    rows: numberedOptions(item.rows),
    columns: numberedOptions(item.columns),
  }))
  await request(FormDataService.updateFormTemplate({ ...template, items }), 'Error updating formTemplate')
  await follow(formTemplates.refresh())
}

async function deleteFormTemplate({ id }: { id: Id }) {
  await request(FormDataService.deleteFormTemplate(id), 'Error deleting formTemplate')
  await follow(loadFormTemplatesForAdminRealm().then(reorderFormTemplates))
}

/** What administrators do with templates. */
export const formTemplateEditing = {
  loadFormTemplatesForAdminRealm,
  reorderFormTemplates,
  createFormTemplate,
  loadNewestFormTemplate,
  updateFormTemplate,
  deleteFormTemplate,
}
