import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const UNFINISHED = '.new'

/** What people have uploaded: a file each, written once under a name that follows from its content. */
export function openUploads(folder: string) {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const written = new Set(readdirSync(folder))
  const names = new WeakMap<Uint8Array, string>()
  /** What the records hold, by name. */
  let held = new Map<string, Uint8Array>()

  function nameOf(bytes: Uint8Array) {
    const name = names.get(bytes) ?? createHash('sha256').update(bytes).digest('hex')
    names.set(bytes, name)
    held.set(name, bytes)
    return name
  }

  return {
    read(name: string) {
      const bytes = new Uint8Array(readFileSync(join(folder, name)))
      names.set(bytes, name)
      return bytes
    },
    /** Calls `pack` with what names uploads, and writes those that have come since the last time. */
    writeWith<T>(pack: (name: typeof nameOf) => T): T {
      held = new Map()
      const packed = pack(nameOf)
      for (const [name, bytes] of held) {
        if (written.has(name)) continue
        const file = join(folder, name)
        writeFileSync(file + UNFINISHED, bytes, { flush: true, mode: 0o600 })
        renameSync(file + UNFINISHED, file)
        written.add(name)
      }
      return packed
    },
    /** Removes those that no record holds any more. */
    dropUnused() {
      for (const name of written) {
        if (held.has(name)) continue
        rmSync(join(folder, name), { force: true })
        written.delete(name)
      }
    },
  }
}
