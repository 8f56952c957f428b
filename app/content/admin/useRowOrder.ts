import { nextTick, onMounted, shallowRef } from 'vue'
import { useViewEvents } from '@/shell/viewEvents'
import { SortableService } from '@/ui/directives/SortableService'

/** Whoever moves a row by the arrow keys mostly presses them several times. Milliseconds. */
const KEYS_SETTLE = 800

interface Options {
  listId: string
  items: object[]
  /** Absent when the order is fixed. */
  save?(): Promise<void>
}

/** Lets administrators give a list another order: by dragging its rows, and by the arrow keys. */
export function useRowOrder({ listId, items, save }: Options) {
  /** Read out after a move. */
  const place = shallowRef('')
  let waiting: ReturnType<typeof setTimeout> | undefined
  let isSaving = false

  async function saveNow() {
    clearTimeout(waiting)
    waiting = undefined
    isSaving = true
    await save!()
    isSaving = false
  }

  async function moveBy(from: number, step: -1 | 1, handle: HTMLElement) {
    const to = from + step
    if (isSaving || to < 0 || to >= items.length) return
    items.splice(to, 0, ...items.splice(from, 1))
    place.value = `${to + 1} / ${items.length}`
    clearTimeout(waiting)
    waiting = setTimeout(saveNow, KEYS_SETTLE)
    await nextTick()
    handle.focus() // a moved element loses it
  }

  if (save) onMounted(() => SortableService.initSortableButtons(listId, saveNow, () => items))
  useViewEvents({ left: () => waiting && saveNow() })

  return { moveBy, place }
}
