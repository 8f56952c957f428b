/**
 * Letters and figures in the signs that are read here: Japanese keyboards write them as wide as their own, "１５：３０", and
 * Arabic ones have other figures.
 */
export const plainSigns = (text: string) =>
  text
    .replace(/[\uFF01-\uFFEF]+/g, (wide) => wide.normalize('NFKC'))
    .replace(/[\u0660-\u0669\u06F0-\u06F9]/g, (figure) => String(figure.charCodeAt(0) & 15))
    .replace(/\u066B/g, '.')
    .replace(/\u066C/g, ',')
