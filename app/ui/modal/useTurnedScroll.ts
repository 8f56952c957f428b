import { onMounted, onScopeDispose, type ShallowRef } from 'vue'
import { fieldInUse } from '../keyboard/fieldInUse'

/** What stands at the top of a box that scrolls stays there when a phone is turned, which makes all texts longer or shorter. */
export function useTurnedScroll(box: Readonly<ShallowRef<HTMLElement | null>>) {
  /** How much of an element has gone out at the top. */
  let place: { element: Element; part: number } | undefined
  let width = innerWidth

  function note() {
    if (!box.value || width !== innerWidth) return // the turn itself has moved it
    const { left, top } = box.value.getBoundingClientRect()
    const element = document.elementFromPoint(left + box.value.clientWidth / 2, top + 1)
    if (!element || !box.value.contains(element)) return // another dialog lies over it
    const bounds = element.getBoundingClientRect()
    place = { element, part: (top - bounds.top) / bounds.height }
  }
  function resized() {
    if (width === innerWidth) return // the keyboard only takes height
    width = innerWidth
    if (!box.value?.scrollTop || !place?.element.isConnected || box.value.contains(fieldInUse.get())) return
    const { top, height } = place.element.getBoundingClientRect()
    box.value.scrollTop += top + place.part * height - box.value.getBoundingClientRect().top
  }

  onMounted(() => box.value!.addEventListener('scroll', note, { passive: true }))
  addEventListener('resize', resized)
  onScopeDispose(() => removeEventListener('resize', resized))
}
