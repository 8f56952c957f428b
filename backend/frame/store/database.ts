import { closeSync, fsyncSync, openSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import Database from 'libsql'
import type { Change, Row } from './changes'

const NAME = /^organisations-(\d+)\.sqlite$/
/** So many rows are copied at once, which takes some milliseconds. */
const SLICE = 500
/** What has changed since a file was begun lies beside it, up to this size. */
const LARGEST_LOG = 64_000_000

const HOUR = 3_600_000
const DAY = 24 * HOUR

const used: unknown[] = []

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

function prepare(file: string, settings: string) {
  const database = new Database(file, { timeout: 0 })
  for (const setting of settings.split(',')) database.pragma(setting)
  database.exec(`CREATE TABLE IF NOT EXISTS records (position INTEGER PRIMARY KEY, path TEXT UNIQUE, value TEXT)`)
  const put = database.prepare(
    `INSERT INTO records (path, value) VALUES (?, ?) ON CONFLICT (path) DO UPDATE SET value = excluded.value`,
  )
  const drop = database.prepare(`DELETE FROM records WHERE path = ? OR (path > ? AND path < ?)`)
  /** All of them or none. */
  const write = database.transaction((changes: Change[]) => {
    for (const { path, text } of changes) {
      if (text !== undefined) put.run(path, text)
      else drop.run(path, `${path}/`, `${path}0`) // "0" is what comes after "/"
    }
  })
  return { database, write }
}

/**
 * What is kept, as the rows of a database. Its file stays as it was begun, and all changes go into the log beside it: so
 * whoever copies the folder has all of it, at any moment. From time to time a new file takes over, without that log.
 */
export function openDatabase(folder: string, unfinishedFile: () => string) {
  const numbers = readdirSync(folder).flatMap((name) => Number(NAME.exec(name)?.[1] ?? []))
  const fileOf = (number: number) => join(folder, `organisations-${number}.sqlite`)
  let newest = Math.max(0, ...numbers)
  let current: Prepared | undefined
  /** What has changed since a new file was begun. */
  let late: Change[] | undefined

  /** A file in use is never closed: that would change it, and somebody may just be copying it. */
  function use(number: number) {
    newest = number
    current = prepare(fileOf(number), 'journal_mode = WAL,synchronous = FULL,wal_autocheckpoint = 0')
    used.push(current)
    setTimeout(removeOlder, HOUR, number).unref()
    return current
  }

  function removeOlder(number: number) {
    for (const name of readdirSync(folder)) {
      const [, other] = /^organisations-(\d+)\.sqlite/.exec(name) ?? []
      if (other && Number(other) < number) rmSync(join(folder, name), { force: true })
    }
  }

  /** Whether deleted words have lain in the log for a day, or it has become large. */
  function isOld() {
    const log = statSync(`${fileOf(newest)}-wal`, { throwIfNoEntry: false })?.size ?? 0
    return log > LARGEST_LOG || (log > 0 && Date.now() - statSync(fileOf(newest)).mtimeMs > DAY)
  }

  async function renew({ database }: Prepared) {
    const file = unfinishedFile()
    const next = prepare(file, 'journal_mode = OFF,synchronous = OFF')
    const read = database.prepare(`SELECT * FROM records WHERE position > ? ORDER BY position LIMIT ${SLICE}`).raw()
    const add = next.database.prepare(`INSERT INTO records VALUES (?, ?, ?)`)
    const addAll = next.database.transaction((rows: unknown[][]) => rows.forEach((row) => add.run(...row)))
    late = []
    for (let last = 0; ;) {
      const rows = read.all(last) as [number, string, string][]
      if (!rows.length) break
      addAll(rows)
      last = rows.at(-1)![0]
      await new Promise(setImmediate)
    }
    await sync(file) // takes its time, so that little is left for the moment in which nothing else can happen
    next.write(late)
    next.database.close()
    syncNow(file)
    renameSync(file, fileOf(newest + 1))
    use(newest + 1)
  }

  return {
    /** None when there is no data yet: the first start can have ended before it had written any. */
    read: () =>
      newest
        ? (use(newest).database.prepare(`SELECT path, value FROM records ORDER BY position`).raw().all() as Row[])
        : [],
    write(changes: Change[]) {
      ;(current ?? use(newest + 1)).write(changes)
      late?.push(...changes)
    },
    /** To be called now and then. */
    async tidy() {
      if (late || !current || !isOld()) return
      await renew(current).finally(() => (late = undefined))
    },
  }
}
