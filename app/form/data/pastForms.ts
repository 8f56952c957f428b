import { reactive } from 'vue'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Id } from '@/shell/records'
import { sameSession, watchSession } from '@/shell/session/sameSession'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { FormInstance } from './Form'
import { FormDataService } from './FormDataService'
import { formAssignments } from './formAssignments'
import { formTemplates } from './formTemplates'
import { formTemplateStore } from './formTemplateStore'

/** One form of each template that the user doesn't see; nothing where it is gone. */
const forms = reactive(new Map<Id, FormInstance | undefined>())

const isAssigned = (templateId: Id) => formAssignments.list().some(({ form }) => form.templateId === templateId)
const isMissing = ({ templateId }: { templateId: Id }) =>
  !formTemplateStore.find(templateId) && !isAssigned(templateId) && !forms.has(templateId)

/** Loads what is missing, so that campaigns and surveys keep their names for those who have answered them. */
async function load(wanted: { templateId: Id; formId: Id }[]) {
  const isOver = watchSession()
  const first = wanted.find(isMissing)
  if (!first) return
  try {
    await formTemplates.findFormTemplateWrapper(first.templateId) // all of them can be on their way still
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

export const pastForms = { find: (templateId: Id) => forms.get(templateId), load, reset: () => forms.clear() }
