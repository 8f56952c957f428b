import {
  closeSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { uptime } from 'node:os'
import { join, resolve } from 'node:path'
import { pack, unpack } from './packing'
import { openUnfinished } from './unfinished'
import { openUploads } from './uploads'

/** Up to this size, in bytes, changes are written before they are confirmed: that takes some milliseconds. */
const SMALL = 4_000_000
/** So many milliseconds of changes are written together when there is more. */
const GATHERED = 600
/** Reminders, scheduled posts and the like change something without anybody's call. */
const BY_ITSELF_EVERY = 60_000

/** Why the data can't be used, for whoever has started the server. */
export class DataProblem extends Error {}

/**
 * A folder that keeps data over the end of the process: one file that is always replaced as a whole, and those of the uploads.
 * `keep` says what is kept from then on.
 */
export function openStore(folder: string) {
  const path = resolve(folder)
  const file = join(path, 'organisations')
  const { unlock, unfinished, uploads } = open(path)

  let take: (() => unknown) | undefined
  let written: Buffer | undefined
  let hasFailed = false
  /** What is to happen when the changes before it are written. */
  let held: (() => void)[] = []
  let writing: Promise<void> | undefined
  let next: Promise<void> | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  const clock = setInterval(() => void save().catch(() => undefined), BY_ITSELF_EVERY).unref()

  /** Nothing when there is no data yet. What can't be read stays as it is. */
  function read() {
    const packed = readIfThere(file)
    if (!packed) return undefined
    try {
      const data = unpack(packed, uploads.read)
      uploads.dropUnused()
      written = packed
      return data
    } catch (error) {
      unlock()
      throw new DataProblem(
        `${file} can't be read: ${(error as Error).message}. Nothing was changed.\n` +
          `To begin anew, move the folder away or choose another one, as in: DATA=new-data npm start`,
        { cause: error },
      )
    }
  }

  /** One write serves all who ask for it before it begins. It fails when it can't be done. */
  function save(): Promise<void> {
    next ??= (async () => {
      await new Promise(setImmediate) // calls that end at the same moment come along
      await writing?.catch(() => undefined)
      writing = next
      next = undefined
      await write().finally(() => (writing = undefined))
    })()
    return next
  }

  const isEnded = () => !take

  async function write() {
    if (isEnded()) throw new Error('this server has ended')
    clearTimeout(timer)
    timer = undefined
    const released = held
    held = []
    try {
      const packed = uploads.writeWith((nameOf) => pack(take!(), nameOf))
      if (!written?.equals(packed)) {
        const newFile = await unfinished.write(packed)
        if (isEnded()) return
        replace(newFile, packed)
      }
    } catch (error) {
      held = [...released, ...held]
      if (!hasFailed) console.error(`Nothing can be kept, so changes are refused: ${(error as Error).message}`)
      hasFailed = true
      throw error
    }
    if (hasFailed) console.log('Changes are kept again.')
    hasFailed = false
    for (const act of released) act()
  }

  function replace(newFile: string, packed: Buffer) {
    renameSync(newFile, file)
    syncFolder(path)
    written = packed
    uploads.dropUnused()
  }

  const isSmall = () => (written?.length ?? 0) <= SMALL

  return {
    path,
    read,
    addUpload: uploads.add,
    keep(from: () => unknown) {
      take = from
      void save().catch(() => undefined)
    },
    /** To be called after a change, which may be confirmed then. Fails when it can't be kept. */
    async changed() {
      if (isSmall() || hasFailed) return save()
      timer ??= setTimeout(() => void save().catch(() => undefined), GATHERED)
    },
    /** Whether changes can be kept; tries it again when the last one couldn't. */
    isWritable: () =>
      !hasFailed ||
      save().then(
        () => true,
        () => false,
      ),
    /** Who reads is told only what is kept. */
    settled: async () => void (isSmall() && (await Promise.allSettled([writing, next]))),
    /** Tells others of a change once it is kept. */
    tellWhenKept(tell: () => void) {
      if (!isSmall()) return tell()
      held.push(tell)
      void save().catch(() => undefined)
    },
    /** Writes for the last time, before anything else can happen. */
    end() {
      if (!take) return
      clearInterval(clock)
      clearTimeout(timer)
      try {
        const packed = uploads.writeWith((nameOf) => pack(take!(), nameOf))
        if (!written?.equals(packed)) replace(unfinished.writeNow(packed), packed)
      } catch (error) {
        console.error(`The last changes can't be kept: ${(error as Error).message}`)
      }
      take = undefined
      unlock()
    },
  }
}

export type Store = ReturnType<typeof openStore>

function readIfThere(file: string) {
  try {
    return readFileSync(file)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    throw error
  }
}

function open(path: string) {
  try {
    mkdirSync(path, { recursive: true, mode: 0o700 })
    const unlock = lock(path)
    const unfinished = openUnfinished(join(path, 'unfinished'))
    return { unlock, unfinished, uploads: openUploads(join(path, 'uploads'), unfinished) }
  } catch (error) {
    if (error instanceof DataProblem) throw error
    throw new DataProblem(
      `Nothing can be kept in ${path}: ${(error as Error).message}.\n` +
        `Choose another folder, as in: DATA=other-data npm start`,
      { cause: error },
    )
  }
}

/** Two servers on the same data would undo each other's changes. Gives the way to leave it to the next one. */
function lock(folder: string) {
  const file = join(folder, 'in-use')
  const place = realpathSync(folder)
  const [owner, lockedPlace] = (readIfThere(file)?.toString() ?? '').split('\n')
  const isOthers = lockedPlace === place && Number(owner) !== process.pid // a copy of the folder has this file too
  if (isOthers && isRunning(Number(owner)) && isSinceBoot(file))
    throw new DataProblem(
      `The data in ${folder} is in use by another Tellimora (process ${owner}).\n` +
        `End that one, or choose another folder, as in: DATA=other-data npm start\n` +
        `If that process is something else, delete ${file}`,
    )
  writeFileSync(file, `${process.pid}\n${place}`)
  return () => rmSync(file, { force: true })
}

/** After the machine has begun anew, another program can have the number of a process. */
const isSinceBoot = (file: string) => statSync(file).mtimeMs > Date.now() - uptime() * 1000

function isRunning(processId: number) {
  try {
    process.kill(processId, 0)
    return true
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}

/** Without this a power cut could bring back the file that was there before. Not every system has it for folders. */
function syncFolder(folder: string) {
  if (process.platform === 'win32') return
  const opened = openSync(folder, 'r')
  fsyncSync(opened)
  closeSync(opened)
}
