/** Made with the first names that are compared: it takes old phones a moment. */
let collator: Intl.Collator | undefined
const compare = (a: string, b: string) =>
  (collator ??= new Intl.Collator(undefined, { sensitivity: 'base', numeric: true })).compare(a, b)

/** A list in the order of the names that the user sees, "Team 2" before "Team 10". */
export const byName = <T>(list: T[], nameOf: (entry: T) => string) =>
  list.toSorted((a, b) => compare(nameOf(a), nameOf(b)))
