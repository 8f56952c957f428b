import '@/ui/keyboard/editorEvents'
import type { Editor } from '@tiptap/vue-3'
import { nextTick, onBeforeUnmount, onMounted, shallowRef, watch, type Ref } from 'vue'
import { Config } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { onFlushTyped } from '@/ui/blocks/useDelayedModel'
import { t } from '@/shell/languages/texts'
import { fieldInUse, TURNED } from '@/ui/keyboard/fieldInUse'
import { waitsForDialog } from '@/ui/modal/layers'
import { removeInternalAppLinkDomain } from '@/ui/utilities/ownLinks'
import { createEditor, replaceText } from './createEditor'
import { createDelayedReport } from './delayedReport'
import { correctLinks } from './extensions/addresses'
import { focusHolder } from './focusHolder'
import { createInput } from './input'
import { usePictures } from './pictures'
import type { EmitEditorEvent, RichTextEditorSettings } from './RichTextEditorSettings'
import { RichTextEditorService } from './RichTextEditorService'
import { writeStored, type Written } from './storedForm'
import { reportFailure } from '@/ui/modal/reportFailure'

export function useRichTextEditorController(
  settings: RichTextEditorSettings,
  emit: EmitEditorEvent,
  place: Readonly<Ref<HTMLElement | null>>,
) {
  const editor = shallowRef<Editor>()
  let pictures: ReturnType<typeof usePictures>
  let written: Written = new WeakMap()
  /** The text as the screen around the editor knows it. */
  let known = settings.content ?? ''
  let context = settings.contextId
  const stops: (() => void)[] = []

  const name = () => {
    const { label, placeholderTextTranslationKey: placeholder } = settings
    return label ?? (placeholder ? t(placeholder) : '')
  }
  // The editor only looks up its words when it draws itself, as for another language.
  watch(name, () => editor.value?.view.dispatch(editor.value.state.tr))

  const prepared = () =>
    RichTextEditorService.replacePlaceholderWithImageAndToken(settings.content ?? '', settings.embeddedType)

  function report() {
    const { title, html } = writeStored(correctLinks(editor.value!.state).doc, written)
    const stored = RichTextEditorService.replaceImageWithPlaceholder(html, settings.embeddedType)
    const { htmlWithPlaceholder, embeddedGalleryIds } = stored
    known = removeInternalAppLinkDomain(htmlWithPlaceholder, true)
    emit('contentChanged', { optionalTitle: title, content: known, embeddedGalleryIds, contextId: context })
  }
  const delayed = createDelayedReport(report)

  function changed() {
    emit('contentDirty')
    delayed.changed()
  }

  /** Tells the last words at once. To be awaited before the text is saved, left or changed for another. */
  async function flush() {
    if (!editor.value || editor.value.isDestroyed) return
    await atRest(editor.value.view.composing ? COMPOSED : 0)
    delayed.flush()
    await nextTick()
  }

  async function send() {
    delayed.flush()
    await nextTick()
    emit('enterPressed')
  }

  function create() {
    const input = createInput({
      settings,
      emit,
      editor: () => editor.value!,
      pictures: () => pictures,
      send: () => void send(),
    })
    const attributes = () => ({ 'aria-label': name(), autocapitalize: 'sentences' })
    const created = createEditor(settings, prepared(), { element: place.value, editorProps: { ...input, attributes } })
    editor.value = created
    pictures = usePictures(created, settings, {
      settled() {
        written = new WeakMap() // the parts written so far lack the picture
        changed()
        delayed.flush()
      },
      uploading: (isRunning) => emit('uploading', isRunning),
    })
    stops.push(focusHolder.join(created), pictures.forget, appEvents.on('emoji-selected', insertEmoji))
    // Forms that are closed keep what was typed until now.
    stops.push(appEvents.on('close-all-modals', delayed.flush), onFlushTyped(delayed.flush))
    // The last words are told at once when the page closes, or when the user goes on in another window.
    const end = new AbortController()
    for (const event of ['pagehide', 'blur', 'visibilitychange'])
      window.addEventListener(event, delayed.flush, { signal: end.signal })
    // A phone that is turned breaks all lines anew: the one that is being written stays in sight.
    const turned = () =>
      fieldInUse.get() &&
      setTimeout(() => !created.isDestroyed && created.isFocused && created.commands.scrollIntoView(), TURNED)
    window.addEventListener('resize', turned, { signal: end.signal })
    stops.push(() => end.abort())
    created.on('transaction', ({ transaction }) => {
      if (!transaction.docChanged) return
      pictures.look()
      changed()
    })
    created.on('focus', () => {
      focusHolder.gained(created)
      scrollToTop()
    })
    created.on('blur', () => focusHolder.lost(created))
    if (settings.setFocusOnStart && !waitsForDialog(created.view.dom)) {
      const begins = settings.showTitleInEditor && !created.state.doc.firstChild?.content.size
      // Whoever opens a long text looks at its beginning first; typing goes to the cursor.
      created.commands.focus(begins ? 'start' : 'end', { scrollIntoView: !settings.fullScreenEditor })
      focusHolder.hold(created)
    }
  }

  /** On phones the first focus brings an editor among other fields to the top of the view. */
  let hasScrolled = false
  function scrollToTop() {
    if (hasScrolled || Config.IsBuildTargetBrowser || settings.withoutBorders || settings.fullScreenEditor) return
    hasScrolled = true
    place.value?.scrollIntoView({ behavior: 'smooth', block: 'start' })
  }

  function insertEmoji({ emoji, emojiButtonElementId }: { emoji: string; emojiButtonElementId: string }) {
    const { state, view } = editor.value!
    if ([settings.emojiButtonElementId, `${place.value?.id}_emoji`].includes(emojiButtonElementId)) {
      view.dispatch(state.tr.insertText(emoji))
      focusHolder.gained(editor.value!)
    }
  }

  onMounted(() => {
    try {
      create()
    } catch (error) {
      reportFailure(error, 'RichTextEditorController: Error init rich text editor', { tell: true })
      appEvents.send('rich-text-editor-not-initialized')
      return
    }
    void nextTick(() => emit('editorIsReady'))
  })
  onBeforeUnmount(() => {
    if (!editor.value) return
    delayed.flush()
    for (const stop of stops) stop()
    editor.value.destroy()
  })

  watch(
    () => [settings.contextId, settings.content] as const,
    ([contextId, content]) => {
      if (!editor.value) return
      const isOther = contextId !== context
      // What was typed until now belongs to the text that leaves.
      if (isOther) delayed.flush()
      context = contextId
      // A screen that hands back what it was told must not move the cursor.
      if (!isOther && (content ?? '') === known) return
      if (content && !settings.doOverrideData) return
      known = content ?? ''
      replaceText(editor.value, prepared())
    },
  )

  return { editor, flush, pictures: () => pictures }
}

/** How long a keyboard's last word can take to arrive. */
const COMPOSED = 50

/**
 * Some keyboards hand over a word a moment later; the editor reads the page when it has come to rest. Whoever types on belongs
 * to what comes next: on a busy device that is there before any timer.
 */
function atRest(ms: number) {
  const since = window.event?.timeStamp ?? performance.now()
  return new Promise<void>((resolve) => {
    const typed = ({ timeStamp }: Event) => void (timeStamp > since + ms && end())
    const timer = setTimeout(end, ms)
    function end() {
      clearTimeout(timer)
      window.removeEventListener('keydown', typed, true)
      resolve()
    }
    window.addEventListener('keydown', typed, true)
  })
}
