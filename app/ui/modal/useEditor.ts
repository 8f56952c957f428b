import { t } from '@/shell/languages/texts'
import { withSpinner } from './withSpinner'
import { useWorkingCopy, type WorkingCopyOptions } from './useWorkingCopy'

interface EditorOptions<T extends object, Result> extends WorkingCopyOptions<T, Result> {
  /**
   * Gives the result that the dialog closes with. Nothing: the user has been told what is wrong and goes on editing.
   * The form stays too when it fails. `before` is the record as the editing began.
   */
  save(copy: T, before: T): Promise<Result | undefined>
}
export interface Editor {
  save: () => Promise<void>
  /** Closes at once when nothing has changed, else asks. */
  cancel: () => void
}

interface FormEditor<T, Result> extends Editor {
  copy: T
  /** For what was saved in another way. */
  close: (result?: Result) => void
  /** For a new record that is sent in another way. */
  number: () => void
  isChanged: () => boolean
  /** Where a photo for `picked` goes that comes when the app has ended meanwhile. */
  photoPlace: () => { editor: string }
}

/** The working copy behind an `EditorDialog`. */
export function useEditor<T extends object, Result>(options: EditorOptions<T, Result>): FormEditor<T, Result> {
  const { copy, cancel, close, finish, number, isChanged, photoPlace } = useWorkingCopy(options)
  const save = () =>
    finish((form, before) => withSpinner(() => options.save(form, before), t('common.notification.save_progress')))
  return { copy, save, cancel, close, number, isChanged, photoPlace }
}
