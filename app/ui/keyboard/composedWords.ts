/** Signs that are chosen when the word is complete. */
const CHOSEN = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u

/**
 * Keyboards of phones compose every word, and not each press of a button ends it. Vue's `v-model` keeps the word back until
 * then. So do Quasar's fields in Firefox once it has an umlaut, or was deleted: a search would go on showing what it has
 * found before.
 */
export const composedWords = {
  start: () =>
    document.addEventListener('compositionupdate', ({ target, data }) => {
      if (!(target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement)) return
      Object.assign(target, { composing: false }, !CHOSEN.test(data) && { qComposing: false })
    }),
}
