import { ref } from 'vue'

/** For work that must not be started again while it runs. */
export function useBusy() {
  const isLoading = ref(false)

  async function busy(work: () => Promise<unknown>) {
    if (isLoading.value) return
    isLoading.value = true
    try {
      await work()
    } finally {
      isLoading.value = false
    }
  }

  return { isLoading, busy }
}
