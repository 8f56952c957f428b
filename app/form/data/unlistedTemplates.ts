/**
 * Templates that the user doesn't see, as those of many campaigns and surveys, though a form of theirs waits: it is news
 * like any other.
 */
import type { BadgedFormTemplate, FormBadgeSummary } from '@/shell/Badge'
import type { Id } from '@/shell/records'
import { isInUse } from '@/tenant/inUse'
import type { FormInstance, FormType } from './Form'
import { templateCache } from './formTemplates'

interface Unlisted extends BadgedFormTemplate {
  type: FormType
  badges?: Partial<FormBadgeSummary>
}
/** Those of all forms that wait for the user. */
let templates = new Map<Id, Unlisted>()

/** Takes the forms that wait; tells whether there is a further template among theirs. */
export function take(forms: FormInstance[], areNews: boolean) {
  const before = templates
  // The first badges that a template gets count as old, unless it has some.
  const made = ({ templateId: id, type }: FormInstance): Unlisted => ({
    type,
    formTemplate: { id },
    badges: areNews ? { sum: 0 } : undefined,
  })
  templates = new Map(forms.map((form) => [form.templateId, before.get(form.templateId) ?? made(form)]))
  return [...templates.keys()].some((id) => !before.has(id))
}

export function list() {
  const listed = new Set(templateCache.list().map(({ formTemplate }) => formTemplate.id))
  return [...templates.values()].filter(({ type, formTemplate }) => isInUse(`${type}s`) && !listed.has(formTemplate.id))
}

export const find = (id: Id) => templates.get(id)
export const countNews = () => list().reduce((sum, { badges }) => sum + (badges?.sum ?? 0), 0)
export const reset = () => void (templates = new Map())
