/** Letters that are written from the right. */
export const fromRight = /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC]/

/** Such letters, and marks that turn the direction, unless they are isolated already. */
const TURNING = new RegExp(`^[^\\u2068]*(?:${fromRight.source}|[\\u200E\\u200F\\u202A-\\u202E\\u2066\\u2067])`)

/** A name for the middle of a text. The direction in which it is written ends with it: it would turn what follows. */
export const isolated = (name: string) => (TURNING.test(name) ? `\u2068${name}\u2069` : name)
