import type { Options } from 'sortablejs'
import { nextTick } from 'vue'
import { swallow } from './clickGuard'

type Moved = (oldIndex: number, newIndex: number) => void
/** Runs when a child is taken into the hand; what it gives, when the drag is over and `onMoved` told. */
export type Hold = () => () => void

/** A list that is still loading gets a second chance after this time, in milliseconds. */
const RETRY_AFTER = 500

/** In milliseconds. */
const ANIMATION = 150
/** Each row that gives way would measure all the others: from so many on that takes longer than a frame. */
const LONG = 50

const usual: Options & { supportPointer: boolean } = {
  animation: ANIMATION,
  delay: 300,
  delayOnTouchOnly: true,
  touchStartThreshold: 5, // no finger holds still
  scrollSpeed: 20, // questions and cards are tall
  supportPointer: false, // else computers with a touch screen drag nothing any more once somebody has scrolled
  ghostClass: 'zv-sortable-ghost',
}

async function findElement(id: string) {
  await nextTick()
  const element = document.getElementById(id)
  if (element) return element
  await new Promise((resolve) => setTimeout(resolve, RETRY_AFTER))
  return document.getElementById(id)
}

/** Firefox takes the end of a drag for a click on what was dragged, which would open it. */
function ignoreClick() {
  addEventListener('click', swallow, { capture: true })
  setTimeout(() => removeEventListener('click', swallow, { capture: true }))
}

async function init<T>(elementId: string, onMoved: Moved, getList: () => T[], options: Options, hold?: Hold) {
  const [{ default: Sortable }, element] = await Promise.all([import('sortablejs'), findElement(elementId)])
  if (!element) return
  let nextSibling: Node | null = null
  let release: (() => void) | undefined
  Sortable.get(element)?.destroy()
  const sortable = Sortable.create(element, {
    ...usual,
    ...options,
    onStart({ item }) {
      release = hold?.()
      nextSibling = item.nextSibling
      sortable.option('animation', element.childElementCount > LONG ? 0 : ANIMATION)
    },
    async onEnd({ item, oldIndex, newIndex }) {
      ignoreClick()
      if (oldIndex !== undefined && newIndex !== undefined && oldIndex !== newIndex) {
        // Vue draws the new order, and must find its elements where it left them.
        element.insertBefore(item, nextSibling)
        const list = getList()
        list.splice(newIndex, 0, ...list.splice(oldIndex, 1))
        await nextTick()
        onMoved(oldIndex, newIndex)
      }
      release?.()
    },
  })
  return () => sortable.destroy()
}

/**
 * Lets the user drag the children of an element into another order. After a drag the item stands at its new place in
 * the caller's list, which has to be reactive, and `onMoved` is told. Resolves with what ends it, for elements that leave
 * before their page does.
 */
export const SortableService = {
  /** Children with the class "ignore-elements" stay where they are. */
  initSortableList<T>(elementId: string, onMoved: Moved, getList: () => T[], hold?: Hold) {
    const options = {
      filter: '.ignore-elements',
      preventOnFilter: false,
      forceFallback: true, // Firefox's own way drags nothing by a button, and such children mostly are buttons all over
      fallbackClass: 'zv-sortable-floating',
      fallbackTolerance: 10, // who presses a row with an unsteady hand wants to open it
    }
    return init(elementId, onMoved, getList, options, hold)
  },
  /** Children can only be dragged by their parts with the class `handleClass`. */
  initSortableListWithHandle: <T>(elementId: string, handleClass: string, onMoved: Moved, getList: () => T[]) =>
    init(elementId, onMoved, getList, { handle: `.${handleClass}` }),
}
