import { createHash } from 'node:crypto'
import type { Next } from 'hono'
import { isRecord, refuse, type Call } from './frame/call'
import { ACT } from './testSwitches'
import { additions, describedCalls, shapeOf, type DescribedCall, type Shape } from './describedCalls'

const paramsIn = (name: string) => name.split(':').length
/** Fixed words go before ids. */
const patterns = describedCalls
  .toSorted((a, b) => paramsIn(a.name) - paramsIn(b.name))
  .map((described) => {
    const path = described.name.replace(/ (\w+)/, ' /service/$1/v1').replace(/:\w+/g, '[^/]+')
    return { ...described, pattern: new RegExp(`^${path}/?$`) }
  })

const hashOf = (value: unknown) => createHash('sha1').update(JSON.stringify(value)).digest('hex').slice(0, 12)

/** The fields that the page doesn't name, and the texts where it names all that can come. */
function unnamedIn({ fields, each = {}, values }: Shape, value: unknown): string[] {
  if (typeof value === 'string') return values && !values.includes(value) ? [`"${value}"`] : []
  if (Array.isArray(value)) return value.flatMap((entry) => unnamedIn(each, entry))
  if (!isRecord(value)) return []
  return Object.entries(value).flatMap(([name, entry]) => {
    if (fields && !fields[name]) return [name]
    return unnamedIn(fields?.[name] ?? each, entry)
  })
}

/** The value as the page describes it: without anything else, with null where there is nothing, and marks that tell nothing. */
function asDescribed({ name, fields, each = {} }: Shape, value: unknown): unknown {
  if (value === undefined || value === null) return null
  if (name === 'Mark') return hashOf(value)
  if (Array.isArray(value)) return value.map((entry) => asDescribed(each, entry))
  if (!isRecord(value)) return value
  const described = fields ?? Object.fromEntries(Object.keys(value).map((key) => [key, each]))
  return Object.fromEntries(Object.entries(described).map(([key, shape]) => [key, asDescribed(shape, value[key])]))
}

const isList = (value: unknown): value is unknown[] => Array.isArray(value)
const shuffled = (value: unknown) =>
  isList(value) ? value.toSorted((a, b) => (hashOf(a) < hashOf(b) ? -1 : 1)) : value

async function sentWith({ req }: Call) {
  if (req.header('Content-Type')?.startsWith('multipart/')) {
    const { meta, ...form } = await req.parseBody()
    return typeof meta === 'string' ? { ...form, meta: JSON.parse(meta) as unknown } : form
  }
  const text = await req.text()
  if (!text) return {}
  // Who has seen which change is a matter of ours.
  const body: unknown = JSON.parse(text, (key, value: unknown) => (key === 'lastModified' ? undefined : value))
  Object.assign(req.bodyCache, { text: Promise.resolve(JSON.stringify(body)) })
  return JSON.parse(text) as unknown
}

const headerNames = ['X-APP-KEY', 'X-TENANT-KEY', 'X-OS', 'X-RELEASE', 'X-AUTH-TOKEN']

const describedFor = ({ req }: Call) => patterns.find(({ pattern }) => pattern.test(`${req.method} ${req.path}`))

function refuseUnknown({ name }: DescribedCall, unknown: string[]) {
  if (!unknown.length) return
  console.warn(`${name}: docs/back-end.md doesn't name ${unknown.join(', ')}`)
  refuse(400, `unknown: ${unknown.join(', ')}`)
}

/** Refuses what the app sends while tests run, unless the page names it: no customer's back end could know it. */
export async function holdAppToPage(call: Call, next: Next) {
  const described = describedFor(call)
  const isOfApp = call.req.header('X-RELEASE') && call.req.header('Content-Type')?.startsWith('application/json')
  if (described && isOfApp)
    refuseUnknown(
      described,
      unnamedIn(described.takes, await call.req.json()).filter((name) => !additions.has(name)),
    )
  return next()
}

/**
 * Plays the back end of somebody who knows docs/back-end.md and nothing else: it refuses and leaves out what isn't named there,
 * and keeps no order that isn't.
 */
export async function playPlain(call: Call, next: Next) {
  const described = describedFor(call)
  if (!described || call.req.header(ACT)) return next()
  refuseUnknown(described, [
    ...Object.keys(call.req.query()).filter((name) => ![...described.query, ...headerNames].includes(name)),
    ...unnamedIn(described.takes, await sentWith(call)),
  ])
  await next()
  const { status, headers, ok } = call.res
  headers.delete('Retry-After')
  if (!headers.get('Content-Type')?.startsWith('application/json')) return undefined
  const answer = ok
    ? answerOf(described, await call.res.json())
    : asDescribed(shapeOf('Refusal'), await call.res.json())
  call.res = answer === undefined ? new Response(null, { status: 204 }) : Response.json(answer, { status })
  return undefined
}

/** Lists come in any order, but for those that the page calls sorted. What lies inside of a record stays as it is. */
function answerOf({ gives, isSorted }: DescribedCall, answer: unknown) {
  if (!gives) return undefined
  const described = asDescribed(gives, answer)
  if (isSorted || gives.name || !isRecord(described)) return isSorted ? described : shuffled(described)
  return Object.fromEntries(Object.entries(described).map(([name, value]) => [name, shuffled(value)]))
}
