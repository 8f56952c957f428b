/** Signs that are chosen when the word is complete. */
const CHOSEN = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u

/**
 * Keyboards of phones compose every word. In Firefox, Quasar's fields keep it back until its end once it has an umlaut, or was
 * deleted: a search would go on showing what it has found before.
 */
export const composedWords = {
  start: () =>
    document.addEventListener('compositionupdate', ({ target, data }) => {
      if (target instanceof HTMLInputElement && !CHOSEN.test(data)) Object.assign(target, { qComposing: false })
    }),
}
