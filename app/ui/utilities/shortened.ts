/** The beginning of a text that is too long, without half an emoji at its end. */
export const shortened = (text: string, longest: number, end = '…') =>
  text.length > longest ? `${text.slice(0, longest).replace(/[\uD800-\uDBFF]$/, '')}${end}` : text
