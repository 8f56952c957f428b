import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { NameOf } from './packing'
import type { Unfinished } from './unfinished'

/** Shorter bytes stay in the records. */
const SHORTEST = 1000

/** What people have uploaded: a file each, written once under a name that follows from its content. */
export function openUploads(folder: string, unfinished: Unfinished) {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const written = new Set(readdirSync(folder))
  const names = new WeakMap<Uint8Array, string>()
  /** Those that no record held when all were read or packed last. */
  let unused = new Set(written)

  const nameOf: NameOf = (bytes) => {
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
      unused.delete(name)
      return bytes
    },
    /** Writes an upload before a record holds it: where there is no room for it, others can still be kept. */
    async add(bytes: Uint8Array) {
      const name = nameOf(bytes)
      if (name && !written.has(name)) finish(name, await unfinished.write(bytes))
    },
    /** Calls `pack` with what names uploads, and writes those that aren't yet. */
    writeWith<T>(pack: (nameFor: NameOf) => T): T {
      const held = new Map<string, Uint8Array>()
      const packed = pack((bytes) => {
        const name = nameOf(bytes)
        if (name && bytes.length) held.set(name, bytes)
        return name
      })
      for (const [name, bytes] of held) if (!written.has(name)) finish(name, unfinished.writeNow(bytes))
      unused = new Set([...written].filter((name) => !held.has(name)))
      return packed
    },
    /** To be called when what was packed last is written. */
    dropUnused() {
      for (const name of unused) {
        rmSync(join(folder, name), { force: true })
        written.delete(name)
      }
      unused.clear()
    },
  }
}
