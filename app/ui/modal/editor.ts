import { extend, is } from 'quasar'
import { onScopeDispose, reactive } from 'vue'
import { appEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import { askBeforeReload } from '../utilities/leaveWarning'
import { keptForm, type Keep } from './keptForm'
import type { CloseModal } from './ModalPresenterService'
import { ZvActionSheetService } from './ZvActionSheetService'
import { reportFailure } from './reportFailure'
import { withSpinner } from './withSpinner'

interface EditorOptions<T extends object, Result> {
  /** Named in the log. */
  name: string
  record: T
  /**
   * Gives the result that the dialog closes with. Nothing: the user has been told what is wrong and goes on editing.
   * The form stays too when it fails.
   */
  save(copy: T): Promise<Result | undefined>
  closeModal: CloseModal<Result>
  /** Keeps what was typed when something else closes the dialog, such as the end of the session. */
  keep?: Keep<T>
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
}

const copyOf = <T extends object>(record: T) => extend<T>(true, {}, record)

/**
 * The working copy behind an `EditorDialog`: the form changes `copy`, never the record that was handed in. Reloading the
 * page asks too while there are changes. The dialog has to offer the editor's `cancel`:
 * `defineExpose({ cancel: editor.cancel })`.
 */
export function useEditor<T extends object, Result>(options: EditorOptions<T, Result>): FormEditor<T, Result> {
  const before = copyOf(options.record)
  const kept = keptForm(before, options.keep)
  const copy = reactive({ ...copyOf(before), ...kept.take() }) as T
  const isChanged = () => !is.deepEqual(copy, before)
  let isSaving = false
  let isOver = false
  onScopeDispose(askBeforeReload(isChanged), true)
  appEvents.use('close-all-modals', () => isOver || kept.keep(copyOf(copy)))

  function close(result?: Result) {
    isOver = true
    kept.forget()
    options.closeModal(result)
  }

  async function save() {
    if (isSaving) return
    isSaving = true
    try {
      const result = await withSpinner(() => options.save(copyOf(copy)), t('common.notification.save_progress'))
      if (result !== undefined) close(result)
    } catch (error) {
      reportFailure(error, `${options.name}: Error saving`, { tell: true })
    } finally {
      isSaving = false
    }
  }

  function cancel() {
    if (isSaving) return
    if (isChanged()) ZvActionSheetService.showConfirmCancelActionSheet(close)
    else close()
  }

  return { copy, save, cancel, close }
}
