import type { Content, ContentText, StyleDictionary } from 'pdfmake/interfaces'
import { fromRight } from '@/shell/languages/isolated'
import { cutAtAddresses } from '@/ui/html/links'
import { canReadDrawings } from '@/ui/utilities/drawnPicture'

/** What the fonts of a file can write: Latin, Greek and Cyrillic letters with the usual signs. */
const WRITABLE =
  /^[\s!-~\u00a0-\u017f\u0384-\u03ce\u0400-\u0513\u1ea0-\u1ef9\u2010\u2011\u2013-\u2015\u2018-\u201e\u2020-\u2022\u2026\u2030\u2039\u203a\u20ac\u2116\u2122\u2212]*$/

/** The text in characters of the fonts: some systems write "ü" as two, and "z. B." has a narrow blank of its own. */
const writable = (text: string) =>
  text
    .normalize()
    .replace(/[\u202f\u205f\u3000]/g, '\u00a0')
    .replace(/[\u00ad\u200b\u2060]/g, '') // only say where a line may break

/** Pixels of a drawn line for each point. */
const SHARPNESS = 4
/** The height of a line in the fonts. */
const LINE_HEIGHT = 1.17
/** The gap between the cells of a table. */
const GAP = 10

/** The text with its addresses as links. */
function linked(text: string, look: Partial<ContentText> = {}): ContentText[] {
  return cutAtAddresses(text).map(({ text: piece, href }) => ({
    ...look,
    text: piece,
    ...(href && { link: href, decoration: 'underline' }),
  }))
}
const isText = (piece: Content): piece is ContentText & { text: string } =>
  typeof piece === 'object' && 'text' in piece && typeof piece.text === 'string'
const hasAddress = (text: string) => cutAtAddresses(text).some(({ href }) => href)

type Look = Pick<ContentText, 'fontSize' | 'bold' | 'color'>

function openCanvas({ fontSize = 12, bold, color }: Look, width = 0) {
  const canvas = document.createElement('canvas')
  canvas.width = Math.ceil(width * SHARPNESS)
  canvas.height = Math.ceil(fontSize * LINE_HEIGHT * SHARPNESS)
  const context = canvas.getContext('2d')!
  context.scale(SHARPNESS, SHARPNESS)
  context.font = `${bold ? 'bold ' : ''}${fontSize}px Roboto, sans-serif`
  context.fillStyle = typeof color === 'string' ? color : 'black'
  context.textBaseline = 'middle'
  return { canvas, context, middle: (fontSize * LINE_HEIGHT) / 2 }
}

function linesOf(text: string, width: number, widthOf: (line: string) => number) {
  const lines = ['']
  for (const { segment } of new Intl.Segmenter(undefined, { granularity: 'word' }).segment(text)) {
    const line = lines.at(-1)! + segment
    if (line === segment || widthOf(line.trimEnd()) <= width) lines[lines.length - 1] = line
    else lines.push(segment.trimStart())
  }
  return lines
}

/** Draws each line by itself, so that a long text goes on on the next page. */
function draw(text: string, look: Look, width: number): Content[] {
  const { context } = openCanvas(look)
  if (!canReadDrawings()) return [text] // as far as the fonts can write it
  const widthOf = (line: string) => context.measureText(line).width
  const addresses = new Set(cutAtAddresses(text).map(({ href }) => href))
  // Each line of an Arabic text reads from the right, also one that begins with a word in Latin letters.
  const direction = fromRight.test(/\p{L}/u.exec(text)?.[0] ?? '') ? '\u2067' : ''
  return linesOf(text, width, widthOf).map((line) => {
    // One that goes on in the next line would lead elsewhere.
    const link = cutAtAddresses(line).find(({ href }) => href && addresses.has(href))?.href
    if (WRITABLE.test(line)) return { text: link ? linked(line) : line, noWrap: true }
    const lineWidth = widthOf(line)
    if (!lineWidth) return ' ' // signs that nobody sees: there is no picture without a size
    const picture = openCanvas(look, lineWidth)
    picture.context.fillText(direction + line, 0, picture.middle)
    return { image: picture.canvas.toDataURL(), width: Math.min(lineWidth, width), ...(link && { link }) }
  })
}

/** The same content with links, and with pictures of the lines that the fonts can't write: emojis, arrows, other scripts. */
export function withDrawnText(element: Content, width: number, styles: StyleDictionary): Content {
  const inside = (child: Content, ownWidth = width) => withDrawnText(child, ownWidth, styles)
  if (typeof element === 'string') {
    const text = writable(element)
    return WRITABLE.test(text) && !hasAddress(text) ? text : inside({ text })
  }
  if (typeof element === 'number') return element
  if (Array.isArray(element)) return element.map((child) => inside(child))
  if (element.stack) return { ...element, stack: element.stack.map((child) => inside(child)) }
  if (element.columns) {
    const share = width / element.columns.length
    return { ...element, columns: element.columns.map((column) => inside(column, share) as typeof column) }
  }
  if (element.table) {
    const cellsOf = (row: Content[]) => row.map((cell) => inside(cell, width / row.length - GAP))
    return { ...element, table: { ...element.table, body: (element.table.body as Content[][]).map(cellsOf) } }
  }
  if (Array.isArray(element.text)) {
    const cut = (piece: Content): Content[] => {
      if (typeof piece === 'string') return linked(piece)
      return isText(piece) ? linked(piece.text, piece) : [piece]
    }
    return { ...element, text: element.text.flatMap(cut) } as ContentText
  }
  if (typeof element.text !== 'string') return element
  const { text, ...rest } = element
  const whole = writable(text)
  if (WRITABLE.test(whole)) return { ...rest, text: hasAddress(whole) ? linked(whole) : whole }
  const look: Look = { ...(typeof rest.style === 'string' && styles[rest.style]), ...rest }
  const paragraphs = whole.split('\n')
  const lines = paragraphs.flatMap((part) => {
    if (!WRITABLE.test(part)) return draw(part, look, width)
    return hasAddress(part) ? { text: linked(part) } : part || ' '
  })
  return { ...rest, stack: lines }
}
