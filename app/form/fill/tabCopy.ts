import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { VISITOR_FORM } from '@/shell/storage/keys'
import { sessionSecrets } from '@/shell/storage/secrets'
import type { Id } from '@/shell/records'
import type { FormInstance } from '../data/Form'

interface Copy {
  form: FormInstance
  /** Those of each question, of which the server tells visitors nothing. */
  files: DocumentMetadata[][]
}

const read = () => JSON.parse(sessionSecrets.get(VISITOR_FORM) ?? 'null') as Copy | null

/** The form that a visitor has written in last, for as long as its tab is there: computers of libraries are for everybody. */
export const tabCopy = {
  read,
  keep: (copy: Copy) => sessionSecrets.set(VISITOR_FORM, JSON.stringify(copy)),
  forget(formId: Id) {
    if (read()?.form.id === formId) sessionSecrets.remove(VISITOR_FORM)
  },
}
