import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Unfinished } from './unfinished'

/** Shorter bytes stay in the records. */
const SHORTEST = 1000

/** What people have uploaded: a file each, written once under a name that follows from its content. */
export function openUploads(folder: string, unfinished: Unfinished) {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const written = new Set(readdirSync(folder))
  const names = new WeakMap<Uint8Array, string>()
  const missing = new Map<string, Uint8Array>()
  /** How many records hold each. */
  const uses = new Map<string, number>()

  function nameOf(bytes: Uint8Array) {
    const known = names.get(bytes)
    if (known || bytes.length < SHORTEST) return known
    const name = createHash('sha256').update(bytes).digest('hex')
    names.set(bytes, name)
    return name
  }

  function finish(name: string, file: string) {
    renameSync(file, join(folder, name))
    written.add(name)
  }

  return {
    /** One that is missing, as in a copy that was made while people wrote, is empty until its file is there again. */
    read(name: string) {
      const isThere = written.has(name)
      if (!isThere) console.error(`An upload is missing: ${join(folder, name)}`)
      const bytes = isThere ? readFileSync(join(folder, name)) : new Uint8Array()
      names.set(bytes, name)
      return bytes
    },
    /** Writes an upload before a record holds it: where there is no room for it, others can still be kept. */
    async add(bytes: Uint8Array) {
      const name = nameOf(bytes)
      if (name && !written.has(name)) finish(name, await unfinished.write(bytes))
    },
    /** The name under which records hold these bytes. */
    nameIn(bytes: Uint8Array) {
      const name = nameOf(bytes)
      if (name && bytes.length && !written.has(name)) missing.set(name, bytes)
      return name
    },
    /** Writes those that were named without a file. */
    writeMissing() {
      const files = [...missing]
      missing.clear()
      for (const [name, bytes] of files) finish(name, unfinished.writeNow(bytes))
    },
    /** To be called for each name in a record that is kept from now on, or no more. */
    count(name: string, by: 1 | -1) {
      uses.set(name, (uses.get(name) ?? 0) + by)
    },
    /** Removes those that no record holds any more. */
    dropUnused(among: Iterable<string> = written) {
      for (const name of among) {
        if (uses.get(name)) continue
        uses.delete(name)
        rmSync(join(folder, name), { force: true })
        written.delete(name)
      }
    },
  }
}

export type Uploads = ReturnType<typeof openUploads>
