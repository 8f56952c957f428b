import { Fragment, type Node } from '@tiptap/pm/model'

const HARD = '\u00a0'

/** Changes the texts of a block one by one; each call learns what stands before and whether the line ends after it. */
function mapTexts(block: Node, change: (text: string, before: string, isLast: boolean) => string): Node {
  if (!block.isTextblock) {
    const children: Node[] = []
    block.forEach((child) => void children.push(child.isInline ? child : mapTexts(child, change)))
    return block.copy(Fragment.from(children))
  }
  if (block.type.spec.code) return block
  const children: Node[] = []
  let before = ' '
  block.forEach((child, _offset, index) => {
    if (!child.isText) {
      before = child.type.name === 'hardBreak' ? ' ' : 'x'
      return void children.push(child)
    }
    const next = block.maybeChild(index + 1)
    // What comes out of a block of code into a line brings its own lines along.
    const lines = child.text!.split('\n')
    for (const [place, line] of lines.entries()) {
      if (place) {
        children.push(block.type.schema.nodes.hardBreak!.create(null, null, child.marks))
        before = ' '
      }
      const isLast = place < lines.length - 1 || !next || next.type.name === 'hardBreak'
      const text = line && change(line, before, isLast)
      if (!text) continue
      before = text.at(-1)!
      children.push(block.type.schema.text(text, child.marks))
    }
  })
  return block.copy(Fragment.from(children))
}

/** Markup shows several blanks as one, and those at the ends of a line not at all. */
export const hardenSpaces = (block: Node) =>
  mapTexts(block, (text, before, isLast) =>
    text.replace(/ +/g, (run, start: number) => {
      let isHard = start === 0 && before === ' '
      const blanks = Array.from(run, () => {
        isHard = !isHard
        return isHard ? ' ' : HARD
      })
      if (isLast && start + run.length === text.length) blanks[blanks.length - 1] = HARD
      return blanks.join('')
    }),
  )

/** The way back, so that the line can break there again while somebody writes. A block with a hard blank alone is empty. */
export const softenSpaces = (block: Node) =>
  mapTexts(block, (text, before, isLast) => {
    if (text === HARD && before === ' ' && isLast) return ''
    let soft = text.replace(/[ \u00a0]{2,}/g, (run) => ' '.repeat(run.length))
    if (before === ' ' && soft.startsWith(HARD)) soft = ` ${soft.slice(1)}`
    if (isLast && soft.endsWith(HARD)) soft = `${soft.slice(0, -1)} `
    return soft
  })
