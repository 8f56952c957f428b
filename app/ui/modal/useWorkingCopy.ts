import { extend, is } from 'quasar'
import { onScopeDispose, reactive, toRaw, watch } from 'vue'
import { appEvents } from '@/shell/events'
import { newCmId } from '@/shell/http/newCmId'
import { mergeRecords, rebaseLists } from '@/tenant/mergeChanges'
import { flushTyped } from '../blocks/useDelayedModel'
import { askBeforeReload } from '../utilities/leaveWarning'
import { keptForm, type Keep } from './keptForm'
import type { CloseModal } from './ModalPresenterService'
import { reportFailure } from './reportFailure'
import { ZvActionSheetService } from './ZvActionSheetService'

export interface WorkingCopyOptions<T extends object, Result> {
  /** Named in the log. */
  name: string
  record: T
  /** The server doesn't have it yet: the first try to save gives it its number, `cmId`, which is compared and kept with the rest. */
  isNew?: boolean
  closeModal: CloseModal<Result>
  /** Keeps what was typed for when something else ends the editing, such as a killed browser or the end of the session. */
  keep?: Keep<T>
  /** What the user can change, without what is derived from the rest: only that is compared and kept. */
  plain?(record: T): Partial<T>
  /** Whether something that the user has added is still on its way, and will change the copy. */
  isAdding?(): boolean
  /** Asked before changes are dropped, in place of the usual question. */
  question?: string
}

const KEEP_EVERY = 5000

const copyOf = <T extends object>(record: T) => extend<T>(true, {}, record)
const numberOf = (record?: object) => (record as { cmId?: string } | undefined)?.cmId

/**
 * What a dialog edits: the form changes `copy`, never the record that was handed in. Reloading the page asks too while
 * there are changes. Most dialogs take `useEditor`, which also saves.
 */
export function useWorkingCopy<T extends object, Result>(options: WorkingCopyOptions<T, Result>) {
  const plain = (record: T): Partial<T> => ({ ...(options.plain?.(record) ?? record), cmId: numberOf(record) })
  const fields = options.keep?.fields && [...options.keep.fields, 'cmId' as keyof T & string]
  const kept = keptForm(options.keep && { ...options.keep, fields })
  let { isNew } = options
  const goesOn = kept.take(options.record)
  let before = copyOf({ ...options.record, ...goesOn?.before })
  const edited = goesOn && mergeRecords(before, { ...before, ...goesOn.edited }, options.record)
  if (edited) before = rebaseLists(before, copyOf(options.record))
  // It was saved, and only the answer got lost.
  if (edited && is.deepEqual(plain(edited), plain(options.record))) before = copyOf(options.record)
  const copy = reactive(copyOf(edited ?? before)) as T
  const named = numberOf(edited) !== numberOf(before) && options.keep?.named
  const numberAnew = () => void Object.assign(copy, { cmId: numberOf(before) })
  if (named) watch(() => copy[named], numberAnew, { deep: true, flush: 'sync', once: true })
  const isChanged = () => !is.deepEqual(plain(copy), plain(before))
  let isBusy = false
  let isOver = false
  let isOpen = true
  let isStored = false
  const isLost = () => !isOver && !isStored && kept.loses(plain(copy), plain(before))
  onScopeDispose(askBeforeReload(isChanged, isLost), true)
  const keep = () => isOver || isStored || kept.keep(plain(copyOf(toRaw(copy) as T)), plain(before), before, isOpen)
  appEvents.use('close-all-modals', (data) => {
    isOpen = Boolean(data?.asks)
    flushTyped()
    keep()
  })
  appEvents.use('kept-form:added', ({ key, added }) => void (key === kept.keyOf(before) && Object.assign(copy, added)))
  if (options.keep?.rarely) {
    keep()
    const timer = setInterval(keep, KEEP_EVERY)
    onScopeDispose(() => clearInterval(timer), true)
  } else if (options.keep) watch(() => plain(copy), keep, { deep: true, immediate: true })

  function close(result?: Result) {
    isOver = true
    kept.forget(before)
    options.closeModal(result)
  }

  /** Whoever doesn't want to wait finds the words here again, unless they are saved by then. */
  appEvents.use('spinner:left', () => {
    if (!isBusy || !options.keep) return
    isOpen = false
    keep()
    options.closeModal()
  })

  /** For a new record that is sent in another way than by `finish`. */
  const number = () => void (isNew && Object.assign(copy, { cmId: numberOf(copy) ?? newCmId() }))

  /**
   * Does something with what is edited, and closes with the result. Without one, or after a failure, everything stays as
   * it is. `before` is what the server had when the editing began.
   */
  async function finish(work: (copy: T, before: T) => Promise<Result | undefined>) {
    if (isBusy) return
    isBusy = true
    number()
    try {
      const result = await work(copyOf(copy), copyOf(before))
      if (result !== undefined) close(result)
    } catch (error) {
      reportFailure(error, `${options.name}: Error saving`, { tell: true })
    } finally {
      isBusy = false
    }
  }

  /** A dialog that first waits for the last words may have closed by then. */
  function cancel() {
    if (isBusy || isOver) return
    if (isChanged() || options.isAdding?.()) ZvActionSheetService.showConfirmCancelActionSheet(close, options.question)
    else close()
  }

  /** The server has the record like this now, while the editing goes on. */
  function saved(record: T) {
    kept.forget(before)
    before = copyOf(record)
    isNew = false
    Object.assign(copy, { cmId: undefined }, copyOf(record))
  }

  /** While what is edited waits to be sent it isn't kept here as well. */
  function stored(isWaiting: boolean) {
    isStored = isWaiting
    if (isWaiting) kept.forget(before)
    else keep()
  }

  return {
    copy,
    opened: before,
    isChanged,
    cancel,
    close,
    finish,
    number,
    saved,
    stored,
    /** Where a photo for `picked` goes that comes when the app has ended meanwhile. */
    photoPlace: () => ({ editor: kept.keyOf(before) }),
  }
}
