import { t } from '@/shell/languages/texts'
import { editorText, type EditorTextKey } from './editorTexts'

/** Five to a row. */
const FIXED: [color: string, label: EditorTextKey][] = [
  ['hsl(0, 0%, 0%)', 'Black'],
  ['hsl(0, 0%, 30%)', 'Dim grey'],
  ['hsl(0, 0%, 60%)', 'Grey'],
  ['hsl(0, 0%, 90%)', 'Light grey'],
  ['hsl(0, 0%, 100%)', 'White'],
  ['hsl(0, 75%, 60%)', 'Red'],
  ['hsl(30, 75%, 60%)', 'Orange'],
  ['hsl(60, 75%, 60%)', 'Yellow'],
  ['hsl(90, 75%, 60%)', 'Light green'],
  ['hsl(120, 75%, 60%)', 'Green'],
  ['hsl(150, 75%, 60%)', 'Aquamarine'],
  ['hsl(180, 75%, 60%)', 'Turquoise'],
  ['hsl(210, 75%, 60%)', 'Light blue'],
  ['hsl(240, 75%, 60%)', 'Blue'],
  ['hsl(270, 75%, 60%)', 'Purple'],
]

/** Stored as the variable's name: such a text follows the organisation's colours. */
const OWN = ['primaryColor', 'secondaryColor', 'primaryColorLight', 'secondaryColorLight'] as const

export const palette = () => [
  ...FIXED.map(([color, label]) => ({ color, label: editorText(label) })),
  ...OWN.map((name) => ({
    color: `var(--zv${name[0]!.toUpperCase()}${name.slice(1)})`,
    label: t(`appconfiguration.label.${name}`),
  })),
]

let written: Map<string, string> | undefined

/** Browsers turn every colour into red, green and blue. This gives the palette's colours their own form back. */
export function paletteColors(style: string) {
  if (!written) {
    const probe = document.createElement('i').style
    written = new Map(FIXED.map(([color]) => [((probe.color = color), probe.color), color]))
  }
  return style.replace(/rgb\([^()]*\)/g, (color) => written!.get(color) ?? color)
}
