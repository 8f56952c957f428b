import { hasAnswer } from '../data/answers'
import type { FormInstance, FormItem, FormOption } from '../data/Form'
import { isReadable } from '../fill/questionRules'
import { contentOf, restoreContent } from '../fill/writtenContent'

const asked = ({ id, type, title, required, choices, rows, columns }: FormItem) =>
  JSON.stringify([id, type, title, required, choices, rows, columns])

/** What the writer of a form hasn't been asked yet, or in other words, since its template was changed meanwhile. */
export function newQuestions(newest: FormInstance, form: FormInstance) {
  const known = new Set(form.items.map(asked))
  return newest.items.filter((item) => isReadable(item, form) && !known.has(asked(item)))
}

const idsOf = (options: FormOption[] = []) => options.map(({ id }) => id)
/** What an answer refers to: check boxes and grids go by the places of their options. */
const answerable = ({ id, type, choices, rows, columns }: FormItem) =>
  JSON.stringify([id, type, idsOf(choices), idsOf(rows), idsOf(columns)])

/** Takes what was written over into a newer version of the form. Gives the answers that have no place there. */
export function moveAnswers(form: FormInstance, newest: FormInstance) {
  const places = new Set(newest.items.map(answerable))
  const fits = (item: FormItem) => places.has(answerable(item))
  restoreContent(newest, contentOf({ ...form, items: form.items.filter(fits) }))
  return form.items.filter((item) => !fits(item) && hasAnswer(item))
}
