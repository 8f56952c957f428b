import { nextTick, onBeforeUnmount, onMounted, shallowRef, useId } from 'vue'
import { t } from '@/shell/languages/texts'
import { showActions } from '../modal/showActions'
import { SortableService, type Hold } from './SortableService'

/** The class of `SortHandle`. */
const HANDLE = 'zv-handle'

/**
 * Lets people order a reactive list of the caller by dragging, with the arrow keys and by a choice. The element with `listId` holds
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

  /** For `move` of the handle of the row at `from`. */
  async function move(event: Event, from: number) {
    const handle = event.currentTarget as HTMLElement
    const to = await (event instanceof KeyboardEvent ? placeByKey(event, from) : choosePlace(event, from))
    const list = getList()
    if (to === undefined || to < 0 || to >= list.length) return
    list.splice(to, 0, ...list.splice(from, 1))
    moved(from, to)
    await nextTick()
    handle.focus() // a moved element loses it
  }

  function placeByKey(event: KeyboardEvent, from: number) {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key]
    if (!step) return
    event.preventDefault()
    return from + step
  }

  /** For those who can't drag. */
  function choosePlace(event: Event, from: number) {
    const last = getList().length - 1
    return showActions(
      undefined,
      [
        from > 0 && { text: t('common.button.move_up'), run: () => from - 1 },
        from < last && { text: t('common.button.move_down'), run: () => from + 1 },
        from > 1 && { text: t('common.button.move_to_top'), run: () => 0 },
        from < last - 1 && { text: t('common.button.move_to_bottom'), run: () => last },
      ],
      event,
    )
  }

  return { listId, place, move }
}
