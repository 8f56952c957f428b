import { onMounted, ref } from 'vue'

const STEP = 15

/** How many questions to draw: long forms open with their first ones, and the others follow frame by frame. */
export function useGradualCount(length: () => number) {
  const count = ref(STEP)
  function showMore() {
    count.value += STEP
    if (count.value < length()) requestAnimationFrame(showMore)
    else count.value = Infinity
  }
  onMounted(() => requestAnimationFrame(showMore))
  return count
}
