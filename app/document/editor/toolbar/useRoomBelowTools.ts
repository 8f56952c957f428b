import type { Editor } from '@tiptap/vue-3'
import { onBeforeUnmount, onMounted, type Ref } from 'vue'

const MARGIN = 5

/** The tools lie over a long text that is scrolled: a cursor that goes up in it stays below them. */
export function useRoomBelowTools(editor: Editor, bar: Readonly<Ref<HTMLElement | null>>) {
  const size = new ResizeObserver(() => {
    const top = bar.value!.offsetHeight
    editor.view.setProps({
      scrollThreshold: { top, right: 0, bottom: 0, left: 0 },
      scrollMargin: { top: top + MARGIN, right: MARGIN, bottom: MARGIN, left: MARGIN },
    })
  })
  onMounted(() => size.observe(bar.value!))
  onBeforeUnmount(() => size.disconnect())
}
