import { onScopeDispose, ref } from 'vue'

/**
 * For work that must not be started again while it runs. An answer that comes when `isGone()` is true opens nothing any more:
 * the user has left meanwhile and is busy with something else.
 */
export function useBusy() {
  const isLoading = ref(false)
  let isGone = false
  onScopeDispose(() => (isGone = true), true)

  async function busy(work: () => Promise<unknown>) {
    if (isLoading.value) return
    isLoading.value = true
    try {
      await work()
    } finally {
      isLoading.value = false
    }
  }

  return { isLoading, busy, isGone: () => isGone }
}
