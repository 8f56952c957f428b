import { reactive } from 'vue'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Id } from '@/shell/records'
import { sameSession, watchSession } from '@/shell/session/sameSession'
import { formParts, isSwitchedOff } from '@/tenant/inUse'
import { reportFailure } from '@/ui/modal/reportFailure'
import { nameOf } from '@/user/custom-fields/customFields'
import type { FormInstance } from './Form'
import { FormDataService } from './FormDataService'
import * as formAssignments from './formAssignments'
import { formTemplates, templateCache } from './formTemplates'

/** One form of each template that the user doesn't see; nothing where it is gone. */
const forms = reactive(new Map<Id, FormInstance | undefined>())

const isAssigned = (templateId: Id) => formAssignments.list().some(({ form }) => form.templateId === templateId)
const isMissing = ({ templateId }: { templateId: Id }) =>
  !formTemplates.find(templateId) && !isAssigned(templateId) && !forms.has(templateId)

/** Loads what is missing, so that campaigns and surveys keep their names for those who have answered them. */
async function load(wanted: { templateId: Id; formId: Id }[]) {
  const isOver = watchSession()
  const first = wanted.find(isMissing)
  if (!first) return
  try {
    await formTemplates.findOrLoad(first.templateId) // all of them can be on their way still
    for (const one of wanted) {
      if (!isMissing(one)) continue
      const form = await sameSession(FormDataService.loadForm(one.formId)).catch((error) => {
        if (ServerErrorService.notFound(error) || ServerErrorService.badRequest(error)) return undefined
        throw error
      })
      forms.set(one.templateId, form)
    }
  } catch (error) {
    if (!isOver()) reportFailure(error, 'FormCacheService: Error loading the names of past forms')
  }
}

function templateOf(templateId: Id) {
  const wrapper = formTemplates.find(templateId)
  if (wrapper) return { name: wrapper.formDisplayName, type: wrapper.formTemplate.type }
  // Whoever is to fill in a form, or has done so, needn't see its template.
  const assigned = formAssignments.list().find(({ form }) => form.templateId === templateId)
  const form = assigned?.form ?? forms.get(templateId)
  return form && { name: nameOf(form.title), type: form.type }
}

/** Whether the organisation has switched off what such a template makes. */
function isOff(templateId: Id) {
  const held = templateCache.find(templateId)
  const type = held?.formTemplate.type ?? forms.get(templateId)?.type
  return type ? isSwitchedOff(`${type}s`) : isSwitchedOff(...formParts)
}

export const pastForms = { templateOf, isOff, load, reset: () => forms.clear() }
