/*
 * Makes the menu of languages for the code block at the cursor: each choice writes its key into
 * the block's `language`, and the one that is there now is marked.
 */
import type { Editor } from '@tiptap/vue-3'
import { Config } from '@/shell/config'
import { editorText } from '../editorTexts'
import type { Choice } from './ChoiceMenu.vue'

const LANGUAGES = {
  bash: 'Bash',
  c: 'C',
  cs: 'C#',
  cpp: 'C++',
  css: 'CSS',
  diff: 'Diff',
  go: 'Go',
  html: 'HTML',
  java: 'Java',
  javascript: 'JavaScript',
  json: 'JSON',
  php: 'PHP',
  python: 'Python',
  ruby: 'Ruby',
  sql: 'SQL',
  typescript: 'TypeScript',
  xml: 'XML',
}

export function codeChoices(editor: Editor): Choice[] {
  // Outside the browser build plain text is the only choice.
  const languages = [
    ['plaintext', editorText('Plain text')],
    ...Object.entries(Config.IsBuildTargetBrowser ? LANGUAGES : {}),
  ]
  // A block without a language counts as plain text.
  const current = editor.getAttributes('codeBlock').language ?? 'plaintext'
  return languages.map(([language, label]) => ({
    label: label!,
    isActive: language === current,
    run: () => editor.chain().focus().updateAttributes('codeBlock', { language }).run(),
  }))
}
