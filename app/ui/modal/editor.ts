import { extend, is } from 'quasar'
import { onScopeDispose, reactive } from 'vue'
import { t } from '@/shell/languages/texts'
import { askBeforeReload } from '../utilities/leaveWarning'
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
}
export interface Editor {
  save: () => Promise<void>
  /** Closes at once when nothing has changed, else asks. */
  cancel: () => void
}

const copyOf = <T extends object>(record: T) => extend<T>(true, {}, record)

/**
 * The working copy behind an `EditorDialog`: the form changes `copy`, never the record that was handed in. Reloading the
 * page asks too while there are changes. The dialog
 * has to offer the editor's `cancel`: `defineExpose({ cancel: editor.cancel })`.
 */
export function useEditor<T extends object, Result>(options: EditorOptions<T, Result>): Editor & { copy: T } {
  const copy = reactive(copyOf(options.record)) as T
  const before = copyOf(options.record)
  const isChanged = () => !is.deepEqual(copy, before)
  let isSaving = false
  onScopeDispose(askBeforeReload(isChanged), true)

  async function save() {
    if (isSaving) return
    isSaving = true
    try {
      const result = await withSpinner(() => options.save(copyOf(copy)), t('common.notification.save_progress'))
      if (result !== undefined) options.closeModal(result)
    } catch (error) {
      reportFailure(error, `${options.name}: Error saving`, { tell: true })
    } finally {
      isSaving = false
    }
  }

  function cancel() {
    if (isSaving) return
    if (isChanged()) ZvActionSheetService.showConfirmCancelActionSheet(() => options.closeModal())
    else options.closeModal()
  }

  return { copy, save, cancel }
}
