const MB = 1024 * 1024

interface Limits {
  bytes: number
  /** The longest list of records. */
  records: number
  /** The longest text; that of a handbook when absent. */
  text?: number
}

/** What a call may send, by "METHOD service/path". Whoever uses the app meets none of these limits. */
const special: [calls: RegExp, limits: Limits][] = [
  [/^POST (image\/|.*\/(image|document|multipart)(\/public)?$)/, { bytes: 60 * MB, records: 0 }], // files
  [/^(POST|PUT) user\/import(\/\w+)?$/, { bytes: 20 * MB, records: 100_000 }], // tables of people
  [/^\w+ (user\/\w+\/profile|registration\b)/, { bytes: MB / 10, records: 100 }], // everybody's are searched for a name
  [/^PUT user\/\w+\/(devicetoken|feed|language|notification|report|timezone|tos)\b/, { bytes: 10_000, records: 10 }],
  [/^(POST|PUT) group\b/, { bytes: MB, records: 5000, text: 10_000 }], // all who are in them load them with each start
  [/^\w+ event\//, { bytes: MB, records: 500, text: 20_000 }], // each choice of a poll has voters of its own
]
const usual: Limits = { bytes: MB, records: 5000 }
export const limitsOf = (name: string) => special.find(([calls]) => calls.test(name))?.[1] ?? usual

/** Searches name what they look for in the address. */
export const LONGEST_ADDRESS = 20_000

/** Records of the app are nested some ten levels deep; what is much deeper can't be kept. */
const DEEPEST = 30
const MOST_FIELDS = 1000
/** The handbook of a company, or everybody in a large one. */
const LONGEST_TEXT = 500_000
const MOST_WORDS = 50_000

/** Whether everything in a record that a client has sent is of a size that records have, and can be read. */
export function isUsual(value: unknown, limits: Limits, depth = 0): boolean {
  if (typeof value === 'string') return value.length <= (limits.text ?? LONGEST_TEXT)
  if (typeof value !== 'object' || value === null) return true
  if (Object.hasOwn(value, 'toString')) return false // where a number or text is expected, none could be made of it
  const entries: unknown[] = Array.isArray(value) ? value : Object.values(value)
  const mostEntries = () => (entries.some((entry) => typeof entry === 'object') ? limits.records : MOST_WORDS)
  if (depth === DEEPEST || entries.length > (Array.isArray(value) ? mostEntries() : MOST_FIELDS)) return false
  return entries.every((entry) => isUsual(entry, limits, depth + 1))
}
