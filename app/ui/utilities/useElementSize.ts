import { onBeforeUnmount, onMounted, reactive, type Ref } from 'vue'

/** How large an element is, in pixels; it keeps its last size while it is hidden. */
export function useElementSize(element: Readonly<Ref<HTMLElement | null>>) {
  const size = reactive({ width: 0, height: 0 })
  const measure = () => {
    const { clientWidth: width = 0, clientHeight: height = 0 } = element.value ?? {}
    if (width && height) Object.assign(size, { width, height })
  }
  const observer = new ResizeObserver(measure)
  onMounted(() => {
    measure()
    observer.observe(element.value!)
  })
  onBeforeUnmount(() => observer.disconnect())
  return size
}
