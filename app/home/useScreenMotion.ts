import { shallowRef, watch } from 'vue'
import { useRouter } from 'vue-router'

/** Whether the screen on show lies before the last one in the browser's history: then it comes in from the other side. */
export function useScreenMotion() {
  const { currentRoute } = useRouter()
  const isBack = shallowRef(false)
  let last = -1
  watch(
    currentRoute,
    () => {
      const position = Number(history.state?.position ?? 0)
      isBack.value = position < last
      last = position
    },
    { flush: 'sync', immediate: true },
  )
  return isBack
}
