/*
 * Draws hints into an empty document without storing them in it: node decorations are worked out
 * anew from the document and the selection whenever the editor's state changes. An empty title and
 * a sole empty paragraph get a class and their words as a data attribute; the figure in use gets a
 * class alone.
 */
import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'

interface Texts {
  text(): string
  title(): string
}

/** The words in empty places. A picture's caption only shows its own while the picture is in use. */
export const placeholders = (texts: Texts) =>
  Extension.create({
    name: 'placeholders',
    addProseMirrorPlugins: () => [
      new Plugin({
        props: {
          decorations({ doc, selection }) {
            const found: Decoration[] = []
            const mark = (position: number, node: Node, text: string) => {
              const attributes = { class: 'zv-empty', 'data-placeholder': text }
              found.push(Decoration.node(position, position + node.nodeSize, attributes))
            }
            const hasTitle = doc.firstChild!.type.name === 'title'
            if (hasTitle && !doc.firstChild!.content.size) mark(0, doc.firstChild!, texts.title())
            const first = doc.maybeChild(hasTitle ? 1 : 0)
            const isWithoutText = doc.childCount === (hasTitle ? 2 : 1)
            if (isWithoutText && first?.type.name === 'paragraph' && !first.content.size) {
              // An empty title takes 2 positions, so the paragraph behind it starts at 2; without
              // a title it starts at 0.
              mark(hasTitle ? doc.firstChild!.nodeSize : 0, first, texts.text())
            }
            const { $from } = selection
            // A figure selected as a node stands right behind the selection's start; with the
            // cursor in the caption it is the parent.
            const figure = $from.nodeAfter?.type.name === 'figure' ? $from.nodeAfter : $from.parent
            if (figure.type.name === 'figure') {
              const position = figure === $from.parent ? $from.before() : $from.pos
              found.push(Decoration.node(position, position + figure.nodeSize, { class: 'zv-in-use' }))
            }
            return DecorationSet.create(doc, found)
          },
        },
      }),
    ],
  })
