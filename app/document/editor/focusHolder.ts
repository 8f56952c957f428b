import type { Editor } from '@tiptap/core'
import { appEvents } from '@/shell/events'
import { Config } from '@/shell/config'
import * as pointerPress from '@/ui/directives/pointerPress'
import { isForeign } from '@/ui/keyboard/foreignFocus'

const RECENTLY = 300

/** The editor that keeps the focus while people use the controls around it. There is one at a time, so none fights another. */
let holder: Editor | undefined
/** The editor that was used last; it gets the focus back from the emoji picker. */
let lastUsed: Editor | undefined
let clickedAt = -Infinity

/**
 * Another field, a dialog that opens, another program's window on the page, and whoever moves on by key get the focus; a button
 * that was clicked doesn't.
 */
const isTakenOnPurpose = () =>
  document.activeElement !== document.body &&
  (isForeign(document.activeElement) ||
    document.activeElement?.matches(':focus-visible:not(.q-focus-helper), .q-dialog *'))

function hold(editor: Editor) {
  holder = lastUsed = editor
  clickedAt = performance.now()
}

/** Text beside the editor, which people mark to copy it. */
function isOtherTextMarked(editor: Editor) {
  const selection = getSelection()
  return selection?.isCollapsed === false && !editor.view.dom.contains(selection.anchorNode)
}

function lost(editor: Editor) {
  const takeBack = () => {
    // Without the focus of the whole page the user went to another window.
    if (holder !== editor || editor.isDestroyed || !document.hasFocus()) return
    if (isTakenOnPurpose() || isOtherTextMarked(editor)) holder = undefined
    else if (Config.IsBuildTargetBrowser || performance.now() - clickedAt < RECENTLY) editor.view.focus()
  }
  // The browser tells of the loss of the focus before another element has it. Only the release shows whether text was
  // marked.
  setTimeout(() => pointerPress.afterPress(takeBack))
}

function leave(editor: Editor) {
  if (holder === editor) holder = undefined
  if (editor.isFocused) editor.view.dom.blur() // closes the keyboard of a phone as well
}

/** Lets an editor take part; the returned function ends that. */
function join(editor: Editor) {
  lastUsed ??= editor
  const stops = [
    appEvents.on('focus-rich-text-editor', () => editor === lastUsed && editor.view.focus()),
    appEvents.on('area-outside-editor-clicked', () => leave(editor)),
  ]
  return () => {
    for (const stop of stops) stop()
    if (holder === editor) holder = undefined
    if (lastUsed === editor) lastUsed = undefined
  }
}

export const focusHolder = { join, hold, lost, gained: (editor: Editor) => void (lastUsed = editor) }
