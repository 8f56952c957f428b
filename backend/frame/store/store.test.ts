// @vitest-environment node
import { cpSync, mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openRecords } from './changes'
import { openDatabase } from './database'
import { KeptBytes } from './keptBytes'
import { LargeMap } from './large'
import type { Change, Row } from './rows'

/**
 * Tests the store from two sides. Records are changed, turned into rows and read again, with rows
 * in memory in place of a file; the database itself is tried with real files in a folder that each
 * test gets anew. What is compared includes the order, as rows carry it by their position.
 */
let folder: string
beforeEach(() => (folder = mkdtempSync(join(tmpdir(), 'tellimora-'))))
afterEach(() => rmSync(folder, { recursive: true }))

const uploads = { nameIn: () => undefined, read: () => new KeptBytes('', 0) }
const isLater = ([, a]: [unknown, number], [, b]: [unknown, number]) => a - b

/** Keeps rows as the database does. */
function createRows() {
  const rows = new Map<string, [text: string, position: number]>()
  let last = 0
  const write = ({ path, text }: Change) => {
    // As in the database, a new text for a path leaves the row at its position; only a row that
    // was deleted comes back at the end.
    if (text !== undefined) return void rows.set(path, [text, rows.get(path)?.[1] ?? ++last])
    // The slash matters: deleting `a` takes `a/x` with it, but not `ab`.
    for (const other of rows.keys()) if (other === path || other.startsWith(`${path}/`)) rows.delete(other)
  }
  const all = () =>
    Array.from(rows, ([path, [text, position]]): [Row, number] => [[path, text], position])
      .sort(isLater)
      .map(([row]) => row)
  return { write, all }
}

/** With the order of everything. */
function shown(value: unknown): unknown {
  // Lists make the order count, which `toEqual` ignores in Maps, Sets and fields. The class name
  // tells a LargeMap from a Map.
  if (value instanceof Map || value instanceof Set) return [value.constructor.name, ...[...value].map(shown)]
  if (Array.isArray(value)) return value.map(shown)
  return typeof value === 'object' && value ? ['record', ...Object.entries(value).map(shown)] : value
}

type Post = { text: unknown; likes: LargeMap<unknown>; followers: Set<string> }
const changesOfPosts = (posts: Map<string, Post>, names: string[], value: object | string): (() => unknown)[] => {
  const [name, other] = names as [string, string]
  const post = posts.get(name)
  // Only the change that is picked runs. Most need a post under the first name and do nothing
  // without one; moving a post takes the same `likes` along to another path.
  return [
    () => posts.set(name, { text: value, likes: new LargeMap([[other, value]]), followers: new Set() }),
    () => posts.delete(name),
    () => post && (post.text = value),
    () => post?.likes.set(other, value),
    () => post?.likes.delete(other),
    () => post?.followers.add(other),
    () => post && posts.set(other, post) && posts.delete(name),
    () => post && (post.likes = new LargeMap(post.likes)),
  ]
}

test('what is read again is what there was, whatever has changed and whatever could not be kept', () => {
  const values = [
    '',
    'text',
    { '\u0001map': 'sent by a client', b: [new Map([['a', 2n]])] },
    { '\u0001x': { c: null } },
    { xmap: 'sent by a client', '\u0001': '\ud800' },
  ]
  let seed = 7
  // The same picks come in each run, so a failure can be repeated. The first gives 7 * 48271 =
  // 337897, and modulo 6 names that is 1: `b/c`.
  const pick = <T>(from: T[]) => from[(seed = (seed * 48271) % 2147483647) % from.length]!
  // Unescaped, `b/c` would look like a part of `b`, and `b#1` like the path of a large Map.
  const names = ['a', 'b/c', 'b#1', '%', 'large', 'ü']
  const data = { posts: new Map<string, Post>(), count: 0 }
  const [rows, records] = [createRows(), openRecords(uploads)]
  const reread = () => openRecords(uploads).readRows(rows.all())
  for (const change of records.findChanges(data)) {
    rows.write(change)
    change.settle()
  }
  const [found, wanted]: [unknown[], unknown[]] = [[], []]
  for (let round = 0; round < 2000; round++) {
    pick(changesOfPosts(data.posts, [pick(names), pick(names)], pick(values)))()
    data.count++
    const changes = records.findChanges(data)
    const isKept = pick([true, true, false])
    if (isKept) changes.forEach(rows.write)
    // A round that isn't kept writes no row and undoes its changes from the last to the first;
    // after it `data` has to match the older rows again.
    for (const change of isKept ? changes : changes.reverse()) (isKept ? change.settle : change.undo)()
    if (round % 10) continue
    found.push(shown(reread()))
    wanted.push(shown(data))
  }
  expect(found).toEqual(wanted)
})

test('a record that cannot be read costs only itself, and the log names it', () => {
  const log = vi.spyOn(console, 'error').mockReturnValue()
  // No reader is called `odd`, so parsing the text of `users/b` throws.
  const rows: Row[] = [
    ['users', 'map'],
    ['users/a', '"Ada"'],
    ['users/b', '{"\\u0001odd":1}'],
    ['users/c', '"Cem"'],
  ]
  const { readRows, findChanges } = openRecords(uploads)
  const data = readRows(rows)
  expect(shown(data)).toEqual(shown({ users: new Map(Object.entries({ a: 'Ada', c: 'Cem' })) }))
  expect(log.mock.calls.flat()[0]).toContain('users/b')
  expect(findChanges(data)).toEqual([]) // so that it can still be mended
})

const change = (number: number, text?: string): Change => {
  return { path: `n${number}`, text, was: [], settle: () => undefined, undo: () => undefined }
}
const row = (number: number) => change(number, `${number}`)

/** A database with so many rows, which is due to get a new file. */
function openOld(count: number) {
  const data = join(folder, 'data')
  mkdirSync(data)
  // The unfinished file lies beside `data`, not in it, so copies of that folder never contain it.
  const database = openDatabase(data, () => join(folder, 'unfinished'))
  database.write([]) // begins the file: what follows lies in its log
  database.write(Array.from({ length: count }, (_, number) => row(number)))
  // At time 0 the file is due in any case: `tidy` takes 0 as the last forgetting unless told
  // otherwise, which isn't before the file was begun.
  utimesSync(join(data, 'organisations-1.sqlite'), 0, 0) // the day is over
  return { data, database }
}

test('a copy that is made at any moment has all that was kept before, also while a new file takes over', async () => {
  const { data, database } = openOld(2000)
  let isOver = false
  // Not awaited, so that the loop writes and copies between the slices of 20 rows.
  const tidied = database.tidy().finally(() => (isOver = true))
  for (let number = 2000; !isOver || number < 2005; number++) {
    database.write([row(number), change(0), row(0)]) // the last two move a record to the end
    const copy = join(folder, `copy${number}`)
    cpSync(data, copy, { recursive: true })
    const rows = openDatabase(copy, () => '').read()
    // In the first round row 2000 joins rows 0 to 1999, which makes 2001. `n0` is last because it
    // was deleted and put in anew.
    expect([rows.length, rows.at(-1)]).toEqual([number + 1, ['n0', '0']])
    // Gives `tidy` its turn; the rest of the round is synchronous.
    await new Promise(setImmediate)
  }
  await tidied
  expect(readdirSync(data)).toContain('organisations-2.sqlite')
})

test('when a new file cannot take over, the one before goes on', async () => {
  const { data, database } = openOld(1)
  // A folder where the new file's log should be makes opening that file fail, after it has been
  // renamed into place.
  const obstacle = join(data, 'organisations-2.sqlite-wal')
  mkdirSync(obstacle)
  await expect(database.tidy()).rejects.toThrow('unable to open')
  rmSync(obstacle, { recursive: true })
  database.write([row(1)])
  // Opening takes the highest number, so a second file left behind would be read here, without the
  // row written after the failure.
  expect(openDatabase(data, () => '').read()).toHaveLength(2)
})
