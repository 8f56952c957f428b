// @vitest-environment node
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { describedCalls, type Shape } from './describedCalls'
import { issueToken } from './frame/tokens'
import { common, table } from './rightsTable'
import { startTestServer } from './testClient'

/**
 * One set of extreme values; `filled` picks among them by the name of a shape.
 */
interface Odd {
  text: string
  number: number
  time: string
}
/**
 * Two opposite ends: a control character, a large number and a five-digit year, then a key that
 * plain objects treat specially, a negative number and a year before zero.
 */
const sorts: Odd[] = [
  { text: '\u0001map', number: 99_999, time: '+099999-12-31T23:59:59.999Z' },
  { text: '__proto__', number: -1, time: '-000001-01-01T00:00:00.000Z' },
]

/** What a client can send in this shape. It names `known` records, or nobody would take the rest. */
function filled({ fields, each, values, name = 'text' }: Shape, odd: Odd, known: Record<string, unknown>): unknown {
  // `known` is handed down unchanged, so a known field wins at any depth, not just at the top.
  if (fields)
    return Object.fromEntries(
      Object.entries(fields).map(([field, shape]) => [field, known[field] ?? filled(shape, odd, known)]),
    )
  if (each) {
    const entry = filled(each, odd, known)
    // Texts by language get the odd text as a language, too. A computed key makes '__proto__' an
    // ordinary property, so it survives into the JSON body.
    return /^(Texts|text)$/.test(name) ? { en: entry, [odd.text]: entry } : [entry]
  }
  return { boolean: true, number: odd.number, Time: odd.time, Mark: null }[name] ?? values?.[0] ?? odd.text
}

/** With other ones no year would be read. */
const ofDays = { month: 4, day: 7, hour: 8, minute: 0 }

/**
 * Drops the names of parameters, so that 'PUT group/:id' and 'PUT group/:groupId' both become 'PUT
 * group/:' and the table finds its shape.
 */
const plain = (call: string) => call.replace(/:\w+/g, ':')
const isWrite = (call: string) => /^(POST|PUT)/.test(call) && !/trash|invalid|multipart|image|user\/:other/.test(call)
/**
 * Matches `typeId`, `userIds` and `readerRestriction`, but not `types` or `deviceId`.
 */
const namesRecord = (field: string) => /^(id|type|action\w*|(?!device|token)\w*(Ids?|Restriction))$/.test(field)

test.each(sorts)(
  'whoever writes $text, $number and $time stops neither others nor duties nor the next start',
  async (odd) => {
    const data = mkdtempSync(join(tmpdir(), 'tellimora-'))
    onTestFinished(() => rmSync(data, { recursive: true }))
    onTestFinished(() => void vi.restoreAllMocks())
    vi.spyOn(console, 'log').mockReturnValue()
    const errors = vi.spyOn(console, 'error').mockReturnValue()
    const start = () => startTestServer({ data, testSwitches: true })
    let server = await start()
    // Reads `server` anew at each call, since the restart below puts another one in its place.
    const tokenOf = (userId: string) => issueToken(server.tenant(), server.tenant().users.get(userId)!)
    const shapes = new Map(describedCalls.map(({ name, takes }) => [plain(name), takes]))

    const ask = async (
      { call, values }: (typeof table)[number],
      userId: string,
      bodyFor?: (all: object) => unknown,
    ) => {
      // Later spreads win: an entry's own values replace the ids above them, and those replace the
      // common ones.
      const all: Record<string, unknown> = {
        ...common,
        messageId: 'A',
        commentId: 'A',
        galleryId: 'gd3',
        userId,
        ...values,
      }
      const [, method, service, path = ''] = /^(\w+) (\w+)(.*)$/.exec(call)!
      const address = `/service/${service}/v1${path.replace(/:(\w+)/g, (_, name) => String(all[name]))}`
      return (await server.ask(address, { method, body: bodyFor?.(all), token: tokenOf(userId) })).status
    }

    const taken = new Set<string>()
    // Each call is tried twice: with ids of real records, then with odd values in their place. A
    // refusal is fine here.
    for (const entry of table.filter(({ call }) => isWrite(call)))
      for (const hasIds of [true, false]) {
        const status = await ask(entry, 'u1', (all) => {
          const known = Object.entries(all).filter(([field]) => hasIds && namesRecord(field))
          return filled(shapes.get(plain(entry.call)) ?? {}, odd, { ...ofDays, ...Object.fromEntries(known) })
        })
        if (status < 300) taken.add(entry.call)
      }
    // Without this floor the test would also pass if nearly everything were refused and nothing
    // odd were stored.
    expect(taken.size).toBeGreaterThan(50)

    for (const isRestarted of [false, true]) {
      if (isRestarted) {
        await server.stop()
        server = await start()
      }
      // A day passes in each round, before and after the restart, so that duties that wait for the
      // clock meet the odd data.
      await server.cause('clock', { minutes: 24 * 60 })
      const message = { method: 'POST', token: tokenOf('u3'), body: { cmId: 1, content: 'Hello' } }
      expect((await server.ask('/service/message/v1/group/g1', message)).status).toBe(200)
      // Refusals below 500 pass. The call stands in the compared pair so that a failure names it.
      for (const entry of table.filter(({ call }) => call.startsWith('GET')))
        expect([entry.call, (await ask(entry, 'u3')) < 500]).toEqual([entry.call, true])
    }
    // Stops first, so that errors logged while stopping count as well.
    await server.stop()
    expect(errors.mock.calls).toEqual([])
  },
)
