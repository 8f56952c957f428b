const { compare } = new Intl.Collator(undefined, { sensitivity: 'base', numeric: true })

/** A list in the order of the names that the user sees, "Team 2" before "Team 10". */
export const byName = <T>(list: T[], nameOf: (entry: T) => string) =>
  list.toSorted((a, b) => compare(nameOf(a), nameOf(b)))
