import { computed, onScopeDispose, ref, watch, type Ref } from 'vue'

/** One for each input in which somebody is typing. */
const flushes = new Set<() => void>()

/** Takes over all that is typed, for whoever asks next whether anything has changed. */
export const flushTyped = () => flushes.forEach((flush) => flush())

/** For an input that holds back typed text in a way of its own. Call the result when the input goes. */
export function onFlushTyped(flush: () => void) {
  flushes.add(flush)
  return () => void flushes.delete(flush)
}

/**
 * Hands what is typed into `value` on to `model` when nothing more comes for `delay` milliseconds. Call `flush` when the
 * input loses the focus or the form is sent; leaving the screen does it too, so that nothing typed is lost.
 */
export function useDelayedModel<Value>(model: Ref<Value>, delay: number) {
  const typed = ref(model.value) as Ref<Value>
  let timer: ReturnType<typeof setTimeout> | undefined

  function flush() {
    if (timer === undefined) return
    clearTimeout(timer)
    timer = undefined
    flushes.delete(flush)
    model.value = typed.value
  }

  // Whoever is typing isn't interrupted by a change from elsewhere.
  watch(model, (value) => timer === undefined && (typed.value = value))
  onScopeDispose(flush)

  const value = computed({
    get: () => typed.value,
    set(newValue) {
      typed.value = newValue
      clearTimeout(timer)
      timer = setTimeout(flush, delay)
      flushes.add(flush)
      if (!delay) flush()
    },
  })
  return { value, flush }
}
