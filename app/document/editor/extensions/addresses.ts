import { PasteRule, type Mark as MarkExtension, type PasteRuleMatch } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Mark, Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, TextSelection, type EditorState, type Transaction } from '@tiptap/pm/state'
import { find } from 'linkifyjs'
import { withoutOrnaments } from '@/ui/html/links'
import { removeInternalAppLinkDomain } from '@/ui/utilities/ownLinks'

/** A word that was changed while it was a link to itself. */
interface Edited {
  link: Mark
  from: number
  to: number
}
const edited = new PluginKey<Edited[]>('editedAddresses')

const addressesIn = (text: string, defaultProtocol = 'https') =>
  find(withoutOrnaments(text), undefined, { defaultProtocol })
/** Links into the app are stored without their host, and browsers copy "ü" as "%C3%BC". */
const bare = (href: string) =>
  removeInternalAppLinkDomain(URL.canParse(href) ? new URL(href).href : href).replace(/^https?:\/\/|\/$/gi, '')

/** The words that touch a range and hold a link. */
function linkedWords(doc: Node, from: number, to: number) {
  const words: { text: string; from: number; to: number }[] = []
  doc.nodesBetween(from, to, (block, place) => {
    if (!block.isTextblock) return true
    for (const { 0: text, index } of block.textBetween(0, block.content.size, '', ' ').matchAll(/\S+/g))
      words.push({ text, from: place + 1 + index, to: place + 1 + index + text.length })
    return false
  })
  const { link } = doc.type.schema.marks
  return words.filter((word) => word.from <= to && word.to >= from && doc.rangeHasMark(word.from, word.to, link!))
}

const linksToThemselves = (doc: Node, start: number, end: number): Edited[] =>
  linkedWords(doc, start, end).flatMap(({ text, from, to }) =>
    addressesIn(text).flatMap((found) => {
      const link = doc.type.schema.marks.link!.isInSet(doc.nodeAt(from + found.start)!.marks)
      return link && bare(link.attrs.href).toLowerCase() === bare(found.href).toLowerCase() ? [{ link, from, to }] : []
    }),
  )

function follow(tr: Transaction, known: Edited[]) {
  if (tr.getMeta(edited) || isHistoryTransaction(tr)) return []
  return tr.mapping.maps.reduce((before, map, step) => {
    const words = [...before]
    map.forEach((from, to) => {
      // What is pasted in place of a whole address has links of its own.
      const stays = (word: Edited) => tr.getMeta('uiEvent') !== 'paste' || word.from < from || word.to > to
      words.push(...linksToThemselves(tr.docs[step]!, from, to).filter(stays))
    })
    return words.map(({ link, from, to }) => ({ link, from: map.map(from, -1), to: map.map(to, 1) }))
  }, known)
}

/** A corrected address leads where it says now; what is no address any more leads nowhere. */
export function correctLinks(state: EditorState) {
  const { tr } = state
  for (const { link, ...range } of edited.getState(state) ?? []) {
    for (const { text, from, to } of linkedWords(tr.doc, range.from, range.to)) {
      if (!tr.doc.rangeHasMark(from, to, link)) continue
      tr.removeMark(from, to, link)
      for (const { start, end, href } of addressesIn(text, /^http:/i.test(link.attrs.href) ? 'http' : 'https')) {
        if (!/^(https?|mailto):/i.test(href) || tr.doc.rangeHasMark(from + start, from + end, link.type)) continue
        const isSame = bare(href) === bare(link.attrs.href) && !/^https?:/i.test(text.slice(start))
        tr.addMark(from + start, from + end, isSame ? link : link.type.create({ ...link.attrs, href }))
      }
    }
  }
  return tr.doc.eq(state.doc) ? state.tr : tr
}

/** Keeps what a link says and where it leads together. */
export const withTrueTargets = (link: MarkExtension) =>
  link.extend({
    addOptions() {
      const options = this.parent!()
      return {
        ...options,
        shouldAutoLink: (text: string) => options.shouldAutoLink(text) && withoutOrnaments(text) === text,
      }
    },
    /** A pasted link has its target already, also where its words look like an address: "example.org/a/ve…", "Plan.zip". */
    addPasteRules() {
      return this.parent!().map(
        (rule) =>
          new PasteRule({
            find: (text) => (rule.find as (text: string) => PasteRuleMatch[])(withoutOrnaments(text)),
            handler: (paste) =>
              paste.state.doc.rangeHasMark(paste.range.from, paste.range.to, this.type)
                ? undefined
                : rule.handler(paste),
          }),
      )
    },
    addProseMirrorPlugins() {
      const { editor, type } = this
      const addresses = new Plugin<Edited[]>({
        key: edited,
        state: { init: () => [], apply: follow },
        // A phone's keyboard loses the word that it is composing when that is drawn anew.
        appendTransaction: (_all, _before, state) =>
          edited.getState(state)!.length && !editor.view.composing
            ? correctLinks(state).setMeta(edited, true)
            : undefined,
        props: {
          /**
           * An address that is pasted onto words links them, also from browsers that bring the name of its page. Another
           * address it replaces.
           */
          handlePaste({ state, dispatch }, event, slice) {
            const { selection, doc, tr } = state
            const pasted = event.clipboardData?.getData('text/plain').trim() ?? ''
            const [address] = addressesIn(pasted)
            if (!(selection instanceof TextSelection) || selection.empty || /\s/.test(pasted) || !address) return false
            const selected = doc.textBetween(selection.from, selection.to, ' ', ' ')
            if (!addressesIn(selected).length)
              return address.value === pasted && editor.commands.setMark(type, { href: address.href })
            dispatch(tr.replaceSelection(slice).scrollIntoView().setMeta('uiEvent', 'paste'))
            return true
          },
        },
      })
      return [addresses, ...this.parent!()]
    },
  })
