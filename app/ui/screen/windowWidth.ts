import { onScopeDispose, ref } from 'vue'
import { PHONE_WIDTH } from './widths'

/** Whether the window is as narrow as a phone, for what CSS can't do: another place in the page, not only another look. */
export function useIsPhone() {
  const media = matchMedia(`(max-width: ${PHONE_WIDTH}px)`)
  const matches = ref(media.matches)
  const follow = () => (matches.value = media.matches)
  media.addEventListener('change', follow)
  onScopeDispose(() => media.removeEventListener('change', follow))
  return matches
}
