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
  let isByKey = false
  onMounted(() => {
    size.observe(bar.value!)
    editor.view.dom.addEventListener('keydown', ({ key }) => (isByKey = /^(Arrow|Home|End|Page)/.test(key)))
    editor.on('selectionUpdate', () => {
      // On a slow device the editor itself doesn't notice that a key has moved the cursor.
      if (isByKey && editor.state.selection.empty) editor.commands.scrollIntoView()
      isByKey = false
    })
  })
  onBeforeUnmount(() => size.disconnect())
}
