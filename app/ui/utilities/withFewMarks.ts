/**
 * No language puts more marks on a letter. Browsers take half a minute to draw one with 100,000 accents, and seconds to bring
 * them into order.
 */
export const withFewMarks = (text: string) => text.replace(/(\p{M}{20})\p{M}+/gu, '$1')
