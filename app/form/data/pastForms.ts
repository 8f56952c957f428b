import { reactive } from 'vue'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Id } from '@/shell/records'
import { watchSession } from '@/shell/session/sameSession'
import { singleFlight } from '@/shell/singleFlight'
import { formParts, isSwitchedOff } from '@/tenant/inUse'
import { reportFailure } from '@/ui/modal/reportFailure'
import { nameOf } from '@/user/custom-fields/customFields'
import type { FormInstance } from './Form'
import { FormDataService } from './FormDataService'
import * as formAssignments from './formAssignments'
import { formTemplates, templateCache } from './formTemplates'

/** Forms whose template the user doesn't see, or which can have another name; nothing where one is gone. */
const forms = reactive(new Map<Id, FormInstance | undefined>())

const isMissing = ({ templateId, formId }: { templateId: Id; formId: Id }) =>
  formTemplates.find(templateId)?.formTemplate.type !== 'form' && !formAssignments.find(formId) && !forms.has(formId)

const loads = singleFlight(async (isOver, formId: Id) => {
  const form = await FormDataService.loadForm(formId).catch((error) => {
    if (ServerErrorService.notFound(error) || ServerErrorService.badRequest(error)) return undefined
    throw error
  })
  if (!isOver()) forms.set(formId, form)
})

/** Loads what is missing, so that campaigns and surveys keep their names for those who have answered them. */
async function load(wanted: { templateId: Id; formId: Id }[]) {
  const isOver = watchSession()
  const first = wanted.find(isMissing)
  if (!first) return
  try {
    await formTemplates.findOrLoad(first.templateId) // all of them can be on their way still
    if (!isOver()) await Promise.all(wanted.filter(isMissing).map(({ formId }) => loads.join(formId)))
  } catch (error) {
    if (!isOver()) reportFailure(error, 'FormCacheService: Error loading the names of past forms')
  }
}

/** What a form is called, else its template: each campaign and survey of one template can have a name of its own. */
function templateOf(templateId: Id, formId?: Id) {
  const newest = () => formAssignments.list().find(({ form }) => form.templateId === templateId)?.form
  const form = formId ? (formAssignments.find(formId) ?? forms.get(formId)) : newest()
  if (form) return { name: nameOf(form.title), type: form.type }
  const wrapper = formTemplates.find(templateId)
  return wrapper && { name: wrapper.formDisplayName, type: wrapper.formTemplate.type }
}

/** Whether the organisation has switched off what such a template makes. */
function isOff(templateId: Id, formId: Id) {
  const held = templateCache.find(templateId)
  const type = held?.formTemplate.type ?? forms.get(formId)?.type
  return type ? isSwitchedOff(`${type}s`) : isSwitchedOff(...formParts)
}

export const pastForms = { templateOf, isOff, load, reset: () => forms.clear() }
