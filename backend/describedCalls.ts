import page from '../docs/back-end.md?raw'

/** What the page says of a value: the fields of a record, or what a list or map holds. Texts, numbers and flags have neither. */
export interface Shape {
  /** Its name on the page, such as "Mark". */
  name?: string
  fields?: Record<string, Shape>
  each?: Shape
  /** All texts that it can be, where the page names each. */
  values?: string[]
}

/** One call for each choice in braces. */
export function each(call: string): string[] {
  const [whole = '', choices = ''] = /\{(.*?)\}/.exec(call) ?? []
  return whole ? choices.split(',').flatMap((choice) => each(call.replace(whole, choice))) : [call]
}

/** The words that the page explains, each with what it stands for. */
const words = new Map<string, string>()
for (const [, language, block = ''] of page.matchAll(/^```(\w*)\n(.*?)^```$/gms))
  for (const part of language ? [] : block.replace(/\/\/.*/g, '').split(/^(?=\w+ = )/m)) {
    const [, word, text = ''] = /^(\w+) = (.*)/s.exec(part) ?? []
    if (word) words.set(word, text.trim())
  }

/** What the last section names, such as `cmId` or `"takesAdditions": true`: only servers of our own kind know it. */
export const additions = new Set(
  Array.from(page.slice(page.lastIndexOf('\n## ')).matchAll(/`"?(\w+)[`"]/g), ([, name]) => name),
)

const shapes = new Map<string, Shape>()

export function shapeOf(word: string): Shape {
  const text = words.get(word)
  if (!text && !/^("|\d|text$|number$|boolean$)/.test(word))
    throw new Error(`docs/back-end.md doesn't explain "${word}"`)
  if (!text || text === 'text') return { name: word, values: word.startsWith('"') ? [word.slice(1, -1)] : undefined }
  if (!shapes.has(word)) shapes.set(word, { ...readShape(text), name: word })
  return shapes.get(word)!
}

const merged = (one: Shape, other: Shape): Shape => ({
  fields: one.fields || other.fields ? { ...one.fields, ...other.fields } : undefined,
  each: one.each ?? other.each,
  values: one.values && other.values && [...one.values, ...other.values],
})

/** Reads what stands on the page, such as "Notice & { eventId; dateVotes, locationVotes: { id }[] }". */
function readShape(text: string) {
  const tokens = text.match(/\[\]|"[^"]*"|\w+|[{}[\]():;,&|]/g) ?? []
  const next = () => tokens.shift() ?? '}'

  function readType(): Shape {
    let shape = readOne()
    while (tokens[0] === '&' || tokens[0] === '|') {
      next()
      shape = merged(shape, readOne())
    }
    return shape
  }

  function readOne(): Shape {
    const token = next()
    let shape = token === '{' ? readRecord() : token === '(' ? readType() : shapeOf(token)
    if (token === '(') next()
    while (tokens[0] === '[]') {
      next()
      shape = { each: shape }
    }
    return shape
  }

  function readRecord(): Shape {
    const fields: Record<string, Shape> = {}
    /** Names with commas between them share the type that follows. */
    let names: string[] = []
    for (let token = next(); token !== '}'; token = next()) {
      if (token === ':') {
        const shape = readType()
        for (const name of names) fields[name] = shape
      }
      if (token === ':' || token === ';') names = []
      else if (token !== ',') names.push(token)
      if (names.length) fields[names.at(-1)!] = {}
    }
    return '[' in fields ? { each: fields[']'] } : { fields }
  }

  return readType()
}

export interface DescribedCall {
  /** As "GET group/:groupId". */
  name: string
  query: string[]
  takes: Shape
  /** Nothing when it isn't JSON, such as a picture. */
  gives?: Shape
  isSorted: boolean
}

const codeIn = (cell: string) => /`(.+?)`/.exec(cell)?.[1]
const namesIn = (query?: string) =>
  (query?.split('&') ?? []).flatMap((name) => (/^[A-Z]/.test(name) ? Object.keys(shapeOf(name).fields ?? {}) : name))

/** Every call that stands in a table of the page. */
export const describedCalls: DescribedCall[] = [...page.matchAll(/^\| `([A-Z]+ .+?)` +\|(.*)\|(.*)\|$/gm)].flatMap(
  ([, calls = '', takes = '', gives = '']) => {
    const [path = '', query] = calls.split('?')
    const [taken, given] = [codeIn(takes), codeIn(gives)]
    return each(path).map((name) => ({
      name,
      query: namesIn(query),
      takes: taken ? readShape(taken) : { fields: {} },
      gives: given && !gives.includes('header') ? readShape(given) : undefined,
      isSorted: gives.includes('sorted'),
    }))
  },
)
