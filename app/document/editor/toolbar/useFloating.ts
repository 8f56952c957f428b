import type { Editor } from '@tiptap/vue-3'
import { onBeforeUnmount, onMounted, watchPostEffect, type Ref } from 'vue'
import type { ObjectType } from './objectTools'

const GAP = 6

/** Where the object at the cursor lies on the screen. */
function rectangleOf(editor: Editor, type: ObjectType) {
  const { $from, from, to } = editor.state.selection
  if (type === 'link') {
    const [start, end] = [editor.view.coordsAtPos(from), editor.view.coordsAtPos(to)]
    return { top: start.top, bottom: end.bottom, left: start.left }
  }
  let position = from
  for (let depth = $from.depth; depth > 0; depth--) {
    if ($from.node(depth).type.name === type) position = $from.before(depth)
  }
  const element = editor.view.nodeDOM(position)
  return element instanceof HTMLElement ? element.getBoundingClientRect() : undefined
}

/** The part of the text that is on screen: below the tools over it, and within whatever scrolls around it. */
function seenPart(place: HTMLElement) {
  const text = place.getBoundingClientRect()
  const toolbar = place.parentElement!.querySelector('.zv-toolbar')
  let first = Math.max(text.top, toolbar?.getBoundingClientRect().bottom ?? 0, 0)
  let last = Math.min(text.bottom, innerHeight)
  for (let around = place.parentElement; around; around = around.parentElement) {
    if (getComputedStyle(around).overflowY === 'visible') continue
    const { top, bottom } = around.getBoundingClientRect()
    first = Math.max(first, top)
    last = Math.min(last, bottom)
  }
  return { first, last }
}

/** Keeps the bar above its object, on the picture or below when there is no room, and if it can in the seen part of the text. */
export function useFloating(
  editor: Editor,
  object: Readonly<Ref<ObjectType | undefined>>,
  place: HTMLElement,
  bar: Readonly<Ref<HTMLElement | null>>,
) {
  function update() {
    const rectangle = object.value && rectangleOf(editor, object.value)
    if (!bar.value || !rectangle) return
    const box = place.parentElement!.getBoundingClientRect()
    const height = bar.value.offsetHeight
    const { first, last: end } = seenPart(place)
    const last = Math.max(first, end - height - GAP)
    const above = rectangle.top - height - GAP
    const isPicture = object.value === 'figure' || object.value === 'picture'
    const hasRoom = isPicture && rectangle.bottom - rectangle.top > 2 * height
    const beside = hasRoom ? rectangle.top + GAP : rectangle.bottom + GAP
    const top = above >= first ? above : Math.max(first, beside)
    const left = Math.min(rectangle.left, box.right - bar.value.offsetWidth - 4)
    const within = Math.min(top, last)
    // In a field of one or two lines the bar would lie on the address that is being written.
    const coversLink = object.value === 'link' && within > above && within < rectangle.bottom && rectangle.top >= first
    bar.value.style.top = `${(coversLink ? above : within) - box.top}px`
    bar.value.style.left = `${Math.max(4, left - box.left)}px`
  }

  watchPostEffect(update)
  const moves = ['scroll', 'resize']
  onMounted(() => moves.forEach((name) => addEventListener(name, update, { capture: true, passive: true })))
  onBeforeUnmount(() => moves.forEach((name) => removeEventListener(name, update, { capture: true })))
}
