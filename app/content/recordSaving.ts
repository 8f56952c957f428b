import { t, type TextKey } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { markupText } from '@/ui/modal/markupText'
import { withProgress } from '@/ui/modal/withSpinner'
import type { useWorkingCopy } from '@/ui/modal/useWorkingCopy'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'

export interface Unsaved {
  id?: Id
  /** The editor's number for a new record: sent again after a lost answer, it stays one. */
  cmId?: string
}

/** How a record reaches the server. These tell the user of a failure, and fail then. */
export interface RecordWrites<T> {
  create(record: T): Promise<object>
  /** Gives nothing when the user leaves it to somebody else's text. */
  update(record: T & { id: Id }, before: T & { id: Id }): Promise<unknown>
  remove(record: T & { id: Id }): Promise<unknown>
}

interface Options<T extends object> extends RecordWrites<T> {
  work: ReturnType<typeof useWorkingCopy<T, true>>
  /** Tells the user what is missing, and asks before others see what is saved. */
  mayBeSaved(record: T): Promise<boolean>
  /** The question before it is deleted. */
  deletion: [title: TextKey, body: TextKey]
}

/** Saves and deletes what an editor holds, after the questions that belong to it, and closes the editor then. */
export function recordSaving<T extends Unsaved>({ work, ...options }: Options<T>) {
  /** Closes the editor when something has come of it. Of a failure the user has been told. */
  const perform = async (...change: Parameters<typeof withProgress>) =>
    (await withProgress(...change).catch(() => undefined)) ? (true as const) : undefined
  return {
    save: () =>
      work.finish(async (form, before) => {
        if (!(await options.mayBeSaved(form))) return undefined
        const { id } = form
        return perform('save', () => (id ? options.update({ ...form, id }, { ...before, id }) : options.create(form)))
      }),
    remove: () =>
      work.finish(async (form) => {
        const [title, body] = options.deletion
        if (!(await ZvPopupService.confirmDeletion(t(title), markupText(body)))) return undefined
        return perform('delete', () => options.remove({ ...form, id: form.id! }).then(() => true))
      }),
  }
}
