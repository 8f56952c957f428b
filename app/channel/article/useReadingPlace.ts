import { onMounted, onScopeDispose, type Ref } from 'vue'
import type { Id } from '@/shell/records'

interface Place {
  id: Id
  top: number
}
const keptPlace = () => (history.state as { readingPlace?: Place } | null)?.readingPlace

/**
 * Phones end the pages that lie behind other apps, and load them anew for whoever comes back: the post that opens again then
 * is as far scrolled as it was. The place goes with the entry of the browser's history.
 */
export function useReadingPlace(
  content: Readonly<Ref<HTMLElement | null>>,
  id: Id,
  scrollTo: (top: number) => unknown,
) {
  function keep() {
    const top = content.value?.closest('.zv-dialog__content')?.scrollTop ?? 0
    const readingPlace = document.hidden ? { id, top } : undefined
    history.replaceState({ ...history.state, readingPlace }, '')
  }
  onMounted(() => {
    const place = keptPlace()
    if (place?.id === id) scrollTo(place.top)
    if (place) keep()
  })
  document.addEventListener('visibilitychange', keep)
  onScopeDispose(() => document.removeEventListener('visibilitychange', keep))
}
