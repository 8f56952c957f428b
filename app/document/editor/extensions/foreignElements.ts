import { Extension } from '@tiptap/core'
import { DOMParser } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'

const isForeign = ({ localName, contentEditable }: HTMLElement) =>
  localName.includes('-') || contentEditable === 'false'

/**
 * Programs that help people write put elements of their own among the words, such as a button. They are no part of the text;
 * in what is pasted they are.
 */
export const ForeignElements = Extension.create({
  name: 'foreignElements',
  addProseMirrorPlugins() {
    const { schema } = this.editor
    const clipboardParser = DOMParser.fromSchema(schema)
    const ignored = { tag: '*', ignore: true, getAttrs: (element: HTMLElement) => (isForeign(element) ? null : false) }
    const domParser = new DOMParser(schema, [ignored, ...clipboardParser.rules])
    return [new Plugin({ props: { domParser, clipboardParser } })]
  },
})
