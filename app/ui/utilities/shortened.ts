/** The beginning of a text that is too long, without half an emoji at its end. */
export const shortened = (text: string, longest: number, end = '…') =>
  text.length > longest ? `${text.slice(0, longest).replace(/[\uD800-\uDBFF]$/, '')}${end}` : text

/** What shows of a name or in a line of a list. One of 100 pages would hold up each screen on which it stands. */
export const shortName = (name?: string | null) => shortened(name ?? '', 500)
