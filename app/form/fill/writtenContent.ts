import { is } from 'quasar'
import { mergeLists } from '@/tenant/mergeLists'
import { hasAnswer } from '../data/answers'
import type { FormAnswer, FormInstance, FormItem } from '../data/Form'
import { isReadable, isReadOnly } from './questionRules'

const answerFields = [
  'value',
  'values',
  'otherValue',
  'valuesAsString',
  'year',
  'month',
  'day',
  'hour',
  'minute',
] as const satisfies (keyof FormAnswer)[]
const textFields = ['title', 'description', 'languagesDocumentEmbeddedGalleryIds'] as const

/** What people write into a form: its answers by their questions, and the text of a campaign or survey. */
export type WrittenContent = Record<string, unknown>

/** An empty text or list is no answer, just as none. */
const isSet = (value: unknown) => value !== undefined && value !== null && (value as { length?: number }).length !== 0
const nameOf = ({ id }: FormItem) => `item/${id}`

function answerOf(item: FormItem) {
  const answer: Record<string, unknown> = {}
  for (const field of answerFields) {
    const value = item[field]
    if (isSet(value)) answer[field] = Array.isArray(value) ? [...value] : value
  }
  return answer
}

/** A copy that later changes of the form leave as it is. It is made at every key, so it copies no more than needed. */
export function contentOf(form: FormInstance): WrittenContent {
  const content: WrittenContent = {}
  for (const field of textFields) content[field] = { ...form[field] }
  for (const item of form.items) content[nameOf(item)] = answerOf(item)
  return content
}

/** The same of a form in which nobody has answered anything. */
export const unansweredContentOf = (form: FormInstance) =>
  contentOf({ ...form, items: form.items.map(({ id, type }) => ({ id, type }) as FormItem) })

function setAnswer<T extends FormItem>(item: T, answer: FormAnswer) {
  for (const field of answerFields) Object.assign(item, { [field]: answer[field] })
  return item
}

/** Puts back what `contentOf` gave, or a part of it. */
export function restoreContent(form: FormInstance, content: WrittenContent) {
  for (const field of textFields) if (field in content) Object.assign(form, { [field]: content[field] })
  for (const item of form.items) {
    const answer = content[nameOf(item)] as FormAnswer | undefined
    if (answer) setAnswer(item, answer)
  }
}

/**
 * Takes answers along that were written for an earlier stage of the form, where it still asks for them and nobody else has
 * answered. Gives the others.
 */
export function takeAlong(form: FormInstance, written: WrittenContent, before: WrittenContent): FormItem[] {
  const now = contentOf(form)
  const isSame = (one: unknown = {}, other: unknown = {}) => is.deepEqual(one, other)
  const isNews = (item: FormItem) => nameOf(item) in written && !isSame(written[nameOf(item)], now[nameOf(item)])
  const hasPlace = (item: FormItem) =>
    isReadable(item, form) && !isReadOnly(item, form) && isSame(before[nameOf(item)], now[nameOf(item)])
  const news = form.items.filter(isNews)
  const left = news.filter((item) => !hasPlace(item))
  for (const item of news) if (!left.includes(item)) setAnswer(item, written[nameOf(item)] ?? {})
  return left.map((item) => setAnswer({ ...item }, written[nameOf(item)] ?? {})).filter(hasAnswer)
}

/** The files of some answers that were changed here and elsewhere: what either has added or taken away holds. */
export function mergeFiles(form: FormInstance, names: string[], versions: WrittenContent[]): WrittenContent {
  const holdsFiles = (item: FormItem) => item.type.startsWith('UPLOAD_') && names.includes(nameOf(item))
  const merged = (item: FormItem) => {
    const [before, own, newest] = versions.map((content) => (content[nameOf(item)] as FormAnswer).values ?? [])
    return { values: mergeLists(before!, own!, newest!, (_, edited) => edited) }
  }
  return Object.fromEntries(form.items.filter(holdsFiles).map((item) => [nameOf(item), merged(item)]))
}
