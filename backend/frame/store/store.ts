import { accessSync, constants, mkdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import Database from 'libsql'
import { openRecords } from './changes'
import { openDatabase } from './database'
import { closeToEarlier, readEarlier } from './earlierFormat'
import type { Folder } from './folders'
import { uploadsIn } from './recordText'
import type { Change } from './rows'
import { openUnfinished } from './unfinished'
import { openUploads } from './uploads'

/** Reminders, scheduled posts and the like change something without anybody's call. */
const BY_ITSELF_EVERY = 60_000

/** Why the data can't be used, for whoever has started the server. */
export class DataProblem extends Error {}

/**
 * A folder that keeps data over the end of the process: a database with all records, and a file for each upload. `keep` says
 * what is kept from then on.
 */
export function openStore(folder: string) {
  const path = resolve(folder)
  const { unlock, uploads, database } = open(path)
  const { readRows, findChanges } = openRecords(uploads)

  let take: (() => Folder) | undefined
  let lastForgotten = () => 0
  /** Nothing is kept here yet. */
  let isNew = true
  let hasFailed = false
  /** What is to happen when the changes before it are written. */
  let held: (() => void)[] = []
  let writing: Promise<void> | undefined
  const clock = setInterval(() => void keepOrder(), BY_ITSELF_EVERY).unref()

  async function keepOrder() {
    await changed().catch(() => undefined) // a new file has no words then that are gone already
    if (!take) return
    await database
      .tidy(lastForgotten())
      .catch((error: Error) => console.error(`The data can't be written anew: ${error.message}`))
  }

  function read() {
    const rows = database.read()
    isNew = !rows.length
    if (isNew) return undefined
    for (const [, text] of rows) for (const name of uploadsIn(text)) uploads.count(name, 1)
    let isWhole = true
    const data = readRows(rows, () => (isWhole = false))
    if (isWhole) uploads.dropUnused() // a record that is mended later can name some
    return data
  }

  /** What can't be read stays as it is. */
  function tryToRead(readAll: () => Folder | undefined) {
    try {
      return readAll()
    } catch (error) {
      unlock()
      throw new DataProblem(
        `The data in ${path} can't be read: ${(error as Error).message}. Nothing was changed.\n` +
          `To begin anew, move the folder away or choose another one, as in: DATA=new-data npm start`,
        { cause: error },
      )
    }
  }

  /** One write serves all calls that end at the same moment. It fails when it can't be done. */
  function changed(): Promise<void> {
    writing ??= new Promise(setImmediate).then(() => {
      writing = undefined
      if (!take) throw new Error('this server has ended')
      write()
    })
    return writing
  }

  function write() {
    const released = held
    held = []
    let changes: Change[] = []
    try {
      changes = findChanges(take!())
      uploads.writeMissing()
      if (changes.length) database.write(changes)
    } catch (error) {
      for (const change of changes.reverse()) change.undo()
      if (!hasFailed) console.error(`Nothing can be kept, so changes are refused: ${(error as Error).message}`)
      hasFailed = true
      throw error
    }
    if (hasFailed && changes.length) {
      console.log('Changes are kept again.')
      hasFailed = false
    }
    settle(changes)
    for (const act of released) act()
  }

  function settle(changes: Change[]) {
    const left = new Set<string>()
    for (const { text, was, settle: settled } of changes) {
      for (const name of uploadsIn(text ?? '')) uploads.count(name, 1)
      for (const name of was.flatMap(uploadsIn)) {
        uploads.count(name, -1)
        left.add(name)
      }
      settled()
    }
    uploads.dropUnused(left)
  }

  return {
    path,
    /** Nothing when there is no data yet. */
    read: () => tryToRead(read),
    /** The same for data of an earlier version. */
    readEarlier: () => tryToRead(() => readEarlier(path, uploads.read)),
    addUpload: uploads.add,
    /** `forgottenAt` tells when deleted people were last forgotten. */
    keep(from: () => Folder, forgottenAt = lastForgotten) {
      take = from
      lastForgotten = forgottenAt
      try {
        write()
        closeToEarlier(path)
      } catch (error) {
        if (isNew) throw cannotKeep(path, error)
        // People can read, as when there is no room later on.
      }
    },
    /** To be called after a change, which may be confirmed then. Fails when it can't be kept: nothing has changed then. */
    changed,
    /** Waits until all changes are kept or undone. */
    settled: async () => void (await writing?.catch(() => undefined)),
    /** Tells others of a change once it is kept. */
    tellWhenKept(tell: () => void) {
      held.push(tell)
      void changed().catch(() => undefined)
    },
    /** Writes for the last time, before anything else can happen. */
    end() {
      if (!take) return
      clearInterval(clock)
      try {
        write()
      } catch {
        // The reason is told already.
      }
      take = undefined
      unlock()
    },
  }
}

export type Store = ReturnType<typeof openStore>

const cannotKeep = (path: string, error: unknown) =>
  new DataProblem(
    `Nothing can be kept in ${path}: ${(error as Error).message}.\n` +
      `Mend that, or begin anew in another folder, as in: DATA=other-data npm start`,
    { cause: error },
  )

function open(path: string) {
  try {
    mkdirSync(path, { recursive: true, mode: 0o700 })
    accessSync(path, constants.W_OK) // the database would only name a number
    const unlock = lock(path)
    const unfinished = openUnfinished(join(path, 'unfinished'))
    return {
      unlock,
      uploads: openUploads(join(path, 'uploads'), unfinished),
      database: openDatabase(path, unfinished.newFile),
    }
  } catch (error) {
    throw error instanceof DataProblem ? error : cannotKeep(path, error)
  }
}

/**
 * Two servers on the same data would undo each other's changes. The system holds this lock for as long as the process lives:
 * numbers of processes would say little, since those in containers all have the same. Gives the way to leave it to the next one.
 */
function lock(folder: string) {
  const held = new Database(join(folder, 'in-use.lock'), { timeout: 0 })
  try {
    held.pragma('journal_mode = OFF')
    held.exec('BEGIN EXCLUSIVE')
  } catch (error) {
    held.close()
    if ((error as { code?: string }).code !== 'SQLITE_BUSY') throw error
    throw new DataProblem(
      `The data in ${folder} is in use by another Tellimora.\n` +
        `End that one, or choose another folder, as in: DATA=other-data npm start`,
    )
  }
  return () => {
    held.exec('ROLLBACK') // closing alone can wait for the garbage collection
    held.close()
  }
}
