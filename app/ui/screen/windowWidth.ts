import { onScopeDispose, ref } from 'vue'
import { PHONE_WIDTH } from './widths'

/**
 * Whether the window is that narrow, for what CSS can't do: another place in the page, not only another look. Paper is no
 * narrow window: nobody can swipe on it.
 */
export function useWindowUpTo(width: number) {
  const media = matchMedia(`screen and (max-width: ${width}px)`)
  const matches = ref(media.matches)
  const follow = () => (matches.value = media.matches)
  media.addEventListener('change', follow)
  onScopeDispose(() => media.removeEventListener('change', follow))
  return matches
}

export const useIsPhone = () => useWindowUpTo(PHONE_WIDTH)
