import { nextTick, onBeforeUnmount, onMounted, shallowRef, useId } from 'vue'
import { SortableService, type Hold } from './SortableService'

/** The class of `SortHandle`. */
const HANDLE = 'zv-handle'

/**
 * Lets people order a reactive list of the caller by dragging, and with the arrow keys. The element with `listId` holds
 * the rows and nothing else; `place` is for screen readers. Rows are dragged by their `SortHandle`, or `whole`, except for
 * those with the class "ignore-elements". While `hold` says that one is dragged, the list must not change by itself.
 */
export function useSorting(
  getList: () => unknown[],
  onMoved: () => void,
  { whole = false, hold }: { whole?: boolean; hold?: Hold } = {},
) {
  const listId = useId()
  const place = shallowRef('')
  let stop: (() => void) | undefined
  let isGone = false

  function moved(_from: number, to: number) {
    place.value = `${to + 1} / ${getList().length}`
    onMoved()
  }

  onMounted(async () => {
    stop = await (whole
      ? SortableService.initSortableList(listId, moved, getList, hold)
      : SortableService.initSortableListWithHandle(listId, HANDLE, moved, getList))
    if (isGone) stop?.()
  })
  onBeforeUnmount(() => {
    isGone = true
    stop?.()
  })

  /** For `keydown` on the handle of the row at `from`. */
  async function moveByKey(event: KeyboardEvent, from: number) {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key]
    if (!step) return
    event.preventDefault()
    const handle = event.currentTarget as HTMLElement
    const list = getList()
    const to = from + step
    if (to < 0 || to >= list.length) return
    list.splice(to, 0, ...list.splice(from, 1))
    moved(from, to)
    await nextTick()
    handle.focus() // a moved element loses it
  }

  return { listId, place, moveByKey }
}
