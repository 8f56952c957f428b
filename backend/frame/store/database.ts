import { closeSync, fsyncSync, openSync, readdirSync, renameSync, rmSync, statSync, utimesSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import Database from 'libsql'
import type { Ms } from '@/shell/records'
import { pauses } from '../inSlices'
import type { Change, Row } from './rows'

const NAME = /^organisations-(\d+)\.sqlite$/
/** So many rows are copied at once, which takes some milliseconds even if each is a text as long as a book. */
const SLICE = 20
/** What has changed since a file was begun lies beside it, up to this size. */
const LARGEST_LOG = 64_000_000

/** Texts, whatever a broken row holds. */
const ALL = `SELECT path, CAST(ifnull(value, '') AS TEXT) FROM records ORDER BY position`

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR
/** So long the file before stays for those who are just copying it, when deleted people have to go from it … */
const SHORT = 5 * MINUTE
/** … and otherwise. */
const LONG = HOUR
/** While people are deleted one after the other, files that wait for that take no more room than so many. */
const MOST_FILES = 3

async function sync(file: string) {
  const opened = await open(file)
  await opened.sync().finally(() => opened.close())
}
function syncNow(file: string) {
  const opened = openSync(file, 'r')
  fsyncSync(opened)
  closeSync(opened)
}

type Prepared = ReturnType<typeof prepare>

function prepare(file: string, settings: string, setUp = '') {
  const database = new Database(file, { timeout: 0 })
  database.exec(setUp)
  const put = database.prepare(
    `INSERT INTO records (path, value) VALUES (?, ?) ON CONFLICT (path) DO UPDATE SET value = excluded.value`,
  )
  const drop = database.prepare(`DELETE FROM records WHERE path = ? OR (path > ? AND path < ?)`)
  for (const setting of settings.split(',')) database.pragma(setting) // once it has proved to be ours
  /** All of it or nothing. When the disk is full, the database has taken it back by itself. */
  function together(work: () => void) {
    database.exec('BEGIN IMMEDIATE')
    try {
      work()
      database.exec('COMMIT')
    } catch (error) {
      if (database.inTransaction) database.exec('ROLLBACK')
      throw error
    }
  }
  const write = (changes: Change[]) =>
    together(() => {
      for (const { path, text } of changes)
        if (text !== undefined) put.run(path, text)
        else drop.run(path, `${path}/`, `${path}0`) // "0" is what comes after "/"
    })
  return { database, together, write }
}

/** A file that takes its place once it is complete, so it needs no log of its own. */
const create = (file: string) =>
  prepare(
    file,
    'journal_mode = OFF,synchronous = OFF',
    `CREATE TABLE records (position INTEGER PRIMARY KEY, path TEXT UNIQUE, value TEXT)`,
  )

/**
 * What is kept, as the rows of a database. Its file stays as it was begun, and all changes go into the log beside it: so
 * whoever copies the folder has all of it, at any moment. From time to time a new file takes over, without that log.
 */
export function openDatabase(folder: string, unfinishedFile: () => string) {
  const numbersOfFiles = () => readdirSync(folder).flatMap((name) => NAME.exec(name)?.slice(1).map(Number) ?? [])
  const fileOf = (number: number) => join(folder, `organisations-${number}.sqlite`)
  let newest = Math.max(0, ...numbersOfFiles())
  let current: Prepared | undefined
  /** What has changed since a new file was begun. */
  let late: Change[] | undefined

  /** The file before isn't closed yet: that would change it, and somebody may just be copying it. */
  function use(number: number, wait = SHORT) {
    const before = current
    current = prepare(fileOf(number), 'journal_mode = WAL,synchronous = FULL,wal_autocheckpoint = 0')
    newest = number
    setTimeout(removeOlder, wait, number, before).unref()
    return current
  }

  function removeOlder(number: number, before?: Prepared) {
    before?.database.pragma('synchronous = OFF')
    before?.database.close()
    for (const name of readdirSync(folder)) {
      const [, other] = /^organisations-(\d+)\.sqlite/.exec(name) ?? []
      if (other && Number(other) < number) rmSync(join(folder, name), { force: true })
    }
  }

  /** Whether deleted words have lain in the log for a day, or it has become large. */
  function isOld() {
    const log = statSync(`${fileOf(newest)}-wal`, { throwIfNoEntry: false })?.size ?? 0
    return log > LARGEST_LOG || (log > 0 && Date.now() - begunAt() > DAY)
  }
  const begunAt = () => statSync(fileOf(newest)).mtimeMs

  /** Writes all rows into a new file, as they are when it begins, and then what has changed meanwhile. */
  async function copyInto(file: string) {
    const next = create(file)
    const now = new Database(fileOf(newest))
    try {
      now.exec('BEGIN') // it goes on reading what there was
      const read = now.prepare(`SELECT * FROM records WHERE position > ? ORDER BY position LIMIT ${SLICE}`).raw()
      const add = next.database.prepare(`INSERT INTO records VALUES (?, ?, ?)`)
      let rows: [number, string, string][] = []
      const pause = pauses()
      do {
        rows = read.all(rows.at(-1)?.[0] ?? 0) as typeof rows
        next.together(() => rows.forEach((row) => add.run(...row)))
        await pause()
      } while (rows.length === SLICE)
      await sync(file) // takes its time, so that little is left for the moment in which nothing else can happen
      next.write(late!)
    } finally {
      now.close()
      next.database.close()
    }
  }

  function begin(changes: Change[]) {
    const file = unfinishedFile()
    const first = create(file)
    try {
      first.write(changes)
    } finally {
      first.database.close()
    }
    useInstead(file)
  }

  /** A file that can't be used must not stay: the next start would take it for the newest. */
  function useInstead(file: string, wait?: Ms) {
    const next = fileOf(newest + 1)
    syncNow(file)
    renameSync(file, next)
    try {
      use(newest + 1, wait)
    } catch (error) {
      rmSync(next)
      throw error
    }
  }

  return {
    /** None when there is no data yet. */
    read: () => (newest ? (use(newest).database.prepare(ALL).raw().all() as Row[]) : []),
    write(changes: Change[]) {
      if (current) current.write(changes)
      else begin(changes)
      late?.push(...changes)
    },
    /** To be called now and then. Nothing of deleted people may lie here for long after they were forgotten. */
    async tidy(lastForgotten: Ms = 0) {
      if (late || !current) return
      const hasToGo = lastForgotten >= Math.floor(begunAt()) && numbersOfFiles().length < MOST_FILES
      if (!hasToGo && !isOld()) return
      const file = unfinishedFile()
      const now = new Date()
      late = []
      try {
        await copyInto(file)
        utimesSync(file, now, now) // what was deleted meanwhile lies in it
        useInstead(file, hasToGo ? SHORT : LONG)
      } finally {
        late = undefined
        rmSync(file, { force: true }) // a half takes room that others need
      }
    },
  }
}
