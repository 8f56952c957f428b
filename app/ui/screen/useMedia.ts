import { onScopeDispose, ref } from 'vue'

/** Follows a media query, for what CSS can't do: another place in the page, not only another look. */
export function useMedia(query: string) {
  const media = matchMedia(query)
  const matches = ref(media.matches)
  const follow = () => (matches.value = media.matches)
  media.addEventListener('change', follow)
  onScopeDispose(() => media.removeEventListener('change', follow))
  return matches
}
