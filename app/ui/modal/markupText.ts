import { h, type FunctionalComponent, type VNodeChild } from 'vue'
import { tHtml, type TextKey } from '@/shell/languages/texts'

/** A plain text, in which nothing counts as markup, or a function that draws one. */
export type PopupText = string | (() => VNodeChild)

export const ShownText: FunctionalComponent<{ text: PopupText }> = ({ text }) =>
  typeof text === 'string' ? text : text()
ShownText.props = ['text']

export const paragraphs =
  (...lines: string[]): PopupText =>
  () =>
    lines.map((line) => h('p', line))

/** A text of the language tables that holds markup. What is filled in stays plain text. */
export const markupText =
  (key: TextKey, values?: Record<string, unknown>): PopupText =>
  () =>
    h('span', { innerHTML: tHtml(key, values) })
