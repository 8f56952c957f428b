import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { KeptBytes, type Bytes } from './keptBytes'
import type { Unfinished } from './unfinished'

/** Shorter bytes stay in the records. */
const SHORTEST = 1000

/** What people have uploaded: a file each, written once under a name that follows from its content. */
export function openUploads(folder: string, unfinished: Unfinished) {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const written = new Set(readdirSync(folder))
  const names = new WeakMap<Bytes | KeptBytes, string>()
  const kept = new Map<string, KeptBytes>()
  const missing = new Map<string, Bytes>()
  /** How many records hold each. */
  const uses = new Map<string, number>()

  function nameOf(bytes: Bytes | KeptBytes) {
    const known = names.get(bytes)
    if (known || bytes instanceof KeptBytes || bytes.length < SHORTEST) return known
    const name = createHash('sha256').update(bytes).digest('hex')
    names.set(bytes, name)
    return name
  }

  function finish(name: string, file: string) {
    renameSync(file, join(folder, name))
    written.add(name)
  }

  /** One that is missing, as in a copy that was made while people wrote, is empty until its file is there again. */
  function read(name: string) {
    const known = kept.get(name)
    if (known) return known
    const file = join(folder, name)
    const size = statSync(file, { throwIfNoEntry: false })?.size
    if (size === undefined) console.error(`An upload is missing: ${file}`)
    const found = new KeptBytes(file, size ?? 0)
    names.set(found, name)
    kept.set(name, found)
    return found
  }

  /** To be called for each name in a record that is kept from now on, or no more. */
  const count = (name: string, by: 1 | -1) => void uses.set(name, (uses.get(name) ?? 0) + by)

  /** Removes those that no record holds any more. */
  function dropUnused(among: Iterable<string> = written) {
    for (const name of among) {
      if (uses.get(name)) continue
      uses.delete(name)
      rmSync(join(folder, name), { force: true })
      written.delete(name)
      kept.delete(name)
    }
  }

  return {
    read,
    /**
     * Writes an upload before a record holds it: where there is no room for it, others can still be kept. Gives what the record
     * is to hold, and a way to let go of it when that is kept. An upload that was refused goes then.
     */
    async add(bytes: Bytes) {
      const name = nameOf(bytes)
      if (!name) return { content: bytes, letGo: () => undefined }
      count(name, 1)
      const letGo = () => {
        count(name, -1)
        dropUnused([name])
      }
      try {
        if (!written.has(name)) finish(name, await unfinished.write(bytes))
      } catch (error) {
        letGo()
        throw error
      }
      return { content: read(name), letGo }
    },
    /** The name under which records hold these bytes. */
    nameIn(bytes: Bytes | KeptBytes) {
      const name = nameOf(bytes)
      if (name && !(bytes instanceof KeptBytes) && !written.has(name)) missing.set(name, bytes)
      return name
    },
    /** Writes those that were named without a file. */
    writeMissing() {
      const files = [...missing]
      missing.clear()
      for (const [name, bytes] of files) finish(name, unfinished.writeNow(bytes))
    },
    count,
    dropUnused,
  }
}

export type Uploads = ReturnType<typeof openUploads>
