import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import type { Id } from '@/shell/records'
import { VISITOR_FORM } from '@/shell/storage/keys'
import { sessionSecrets } from '@/shell/storage/secrets'
import type { FormInstance } from '../data/Form'

interface Copy {
  form: FormInstance
  /** Those of each question, of which the server tells visitors nothing. */
  files: DocumentMetadata[][]
  begun: number
}

/** In milliseconds: a tab can stay for weeks, and the server forgets forms that nobody sends. */
const KEPT = 2 * 24 * 3600_000

const read = () => JSON.parse(sessionSecrets.get(VISITOR_FORM) ?? 'null') as Copy | null

/** The form that a visitor has written in last, for as long as its tab is there: computers of libraries are for everybody. */
export const tabCopy = {
  find(templateId: Id) {
    const copy = read()
    return copy?.form.templateId === templateId && copy.begun > Date.now() - KEPT ? copy : undefined
  },
  keep(form: FormInstance, files: DocumentMetadata[][]) {
    const last = read()
    const begun = last?.form.id === form.id ? last.begun : Date.now()
    sessionSecrets.set(VISITOR_FORM, JSON.stringify({ form, files, begun }))
  },
  forget(formId: Id) {
    if (read()?.form.id === formId) sessionSecrets.remove(VISITOR_FORM)
  },
}
