import { shallowRef, watch } from 'vue'
import { useRouter } from 'vue-router'
import { navigationHistory } from '@/navigation/navigationHistory'

/** Whether the screen on show comes in from the side of those before it: the start page always does. */
export function useScreenMotion() {
  const { currentRoute } = useRouter()
  const isBack = shallowRef(false)
  const look = () => void (isBack.value = currentRoute.value.path === '/dashboard' || navigationHistory.isBack())
  watch(currentRoute, look, { flush: 'sync', immediate: true })
  return isBack
}
