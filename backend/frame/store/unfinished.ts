import { randomUUID } from 'node:crypto'
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { statfs, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

/** In bytes. */
const RESERVE = 200_000_000

/** Files that take their place once they are complete. What an earlier process has left half written goes. */
export function openUnfinished(folder: string) {
  rmSync(folder, { recursive: true, force: true })
  mkdirSync(folder, { mode: 0o700 })
  const options = { flush: true, mode: 0o600 }
  const newFile = () => join(folder, randomUUID())
  let beingWritten = 0

  /** A half takes room that others need. */
  function giveUp(file: string, error: unknown): never {
    rmSync(file, { force: true })
    throw error
  }

  return {
    newFile,
    /** Uploads leave some room: without any, people couldn't even write to each other. */
    async write(bytes: Uint8Array) {
      beingWritten += bytes.length
      try {
        const { bavail, bsize } = await statfs(folder)
        if (bavail * bsize - beingWritten < RESERVE) throw new Error('the disk is nearly full')
        const file = newFile()
        await writeFile(file, bytes, options).catch((error) => giveUp(file, error))
        return file
      } finally {
        beingWritten -= bytes.length
      }
    },
    /** The same before anything else can happen. */
    writeNow(bytes: Uint8Array) {
      const file = newFile()
      try {
        writeFileSync(file, bytes, options)
      } catch (error) {
        giveUp(file, error)
      }
      return file
    },
  }
}

export type Unfinished = ReturnType<typeof openUnfinished>
