import { quoted } from '@/shell/languages/quoted'
import { popupTexts } from '@/shell/languages/popupTexts'
import { t } from '@/shell/languages/texts'
import { inTime } from '@/shell/outbox/inTime'
import type { Id } from '@/shell/records'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { nameOf } from '@/user/custom-fields/customFields'
import { hasAnswer } from '../data/answers'
import type { FormInstance, FormItem, FormOption } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'
import { chooseColumn, gridAnswers, isTicked, tick } from '../question/answering'
import type { FormDraft } from './formDraft'
import { isReadable } from './questionRules'
import { stageNotes } from './stageNotes'
import { contentOf, restoreContent } from './writtenContent'

/** In milliseconds: a form that is to be sent waits no longer for news of its template. */
const PATIENCE = 2000

const asked = ({ id, type, title, required, choices, rows, columns }: FormItem) =>
  JSON.stringify([id, type, title, required, choices, rows, columns])

/**
 * What the writer of a form hasn't been asked yet, or in other words, since its template was changed meanwhile; and whether it or
 * its answers have become anonymous.
 */
function newsIn(newest: FormInstance, form: FormInstance) {
  const known = new Set([...form.items.map(asked), ...stageNotes(form).map(({ title }) => title)])
  const questions = newest.items.filter((item) => isReadable(item, form) && !known.has(asked(item)))
  const notes = stageNotes(newest).filter(({ title }) => !known.has(title))
  return [...questions.map(({ title }) => nameOf(title)), ...notes.map(({ title }) => t(title))]
}

const isIn = (options: FormOption[] = [], wanted: Id | undefined) => options.some(({ id }) => id === wanted)
const isChosen = (item: FormItem, choice: FormOption) => item.value === choice.id || isTicked(item, choice)
const cellsOf = (item: FormItem) => (item.type === 'GRID' ? gridAnswers(item) : []).filter((cell) => cell !== null)
/** Whether what was chosen can still be. */
const takesAnswerOf = (now: FormItem, item: FormItem) =>
  now.id === item.id &&
  now.type === item.type &&
  !item.choices?.some((choice) => isChosen(item, choice) && !isIn(now.choices, choice.id)) &&
  cellsOf(item).every(({ rowId, columnId }) => isIn(now.rows, rowId) && isIn(now.columns, columnId))

/** Takes what was written over into a newer version of the form. Gives the answers that have no place there. */
function moveAnswers(form: FormInstance, newest: FormInstance) {
  const fits = (item: FormItem) => newest.items.some((now) => takesAnswerOf(now, item))
  restoreContent(newest, contentOf({ ...form, items: form.items.filter(fits) }))
  // What was chosen can have another place now.
  for (const item of newest.items) {
    item.choices?.forEach((choice) => isTicked(item, choice) && tick(item, choice, true))
    for (const { rowId, columnId } of cellsOf(item)) chooseColumn(item, { id: rowId }, { id: columnId })
  }
  return form.items.filter((item) => !fits(item) && hasAnswer(item))
}

/** Takes a draft over into a newer version of its form, which `open` opens. Gives the new draft; nothing without a line. */
export async function renewDraft(
  { form, filesArrived, finish }: FormDraft,
  newest: FormInstance,
  open: (filled: FormInstance) => Promise<FormDraft>,
) {
  await withSpinner(filesArrived)
  const left = moveAnswers(form, newest)
  const draft = await withSpinner(() => open(newest)).catch(() => undefined)
  if (!draft) return undefined
  finish()
  draft.leftAnswers.push(...left)
  return draft
}

/**
 * Before a form is sent: when its questions were changed while it was written, its writer is told, and goes on in the new version
 * with all answers, which `open` opens. Gives its draft; nothing when the form can go as it is.
 */
export async function draftOfNewVersion(former: FormDraft, open: (filled: FormInstance) => Promise<FormDraft>) {
  const { form } = former
  const news = FormCacheService.refreshFormTemplates().catch(() => undefined) // reported there
  await withSpinner(() => inTime(news, PATIENCE))
  const newest = FormCacheService.generateFormWrapperInstance(form.templateId)?.form
  if (!newest || newest.templateVersion <= form.templateVersion) return undefined
  const names = newsIn(newest, form).map(quoted)
  if (!names.length) return undefined
  const draft = await renewDraft(former, newest, open)
  if (!draft) return undefined // it goes as it is
  void ZvPopupService.alert(
    ...popupTexts('form-view-questions.popup', 'new_questions', { questions: names.join(', ') }),
  )
  return draft
}
