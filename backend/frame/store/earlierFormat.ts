import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { Deserializer, Serializer } from 'node:v8'
import type { Folder } from './folders'
import type { KeptBytes } from './keptBytes'

/** Earlier versions had all records in one file, which was written anew at each change … */
const fileIn = (folder: string) => join(folder, 'organisations')
/** … and noted their process in another. */
const ownerIn = (folder: string) => join(folder, 'in-use')
const FORMAT = 1
/** Of this one they say that a newer version has written it. */
const NEWER = 2
const END = 'end'

class Unpacker extends Deserializer {
  constructor(
    packed: Buffer,
    private readonly readUpload: (name: string) => KeptBytes,
  ) {
    super(packed)
  }
  _readHostObject() {
    const isInside = this.readUint32() === 1
    const content = this.readRawBytes(this.readUint32())
    return isInside ? new Uint8Array(content) : this.readUpload(content.toString())
  }
}

/** The data as an earlier version has left it; nothing where there is none. */
export function readEarlier(folder: string, readUpload: (name: string) => KeptBytes): Folder | undefined {
  if (!existsSync(fileIn(folder))) return undefined
  refuseIfRunning(ownerIn(folder))
  const unpacker = new Unpacker(readFileSync(fileIn(folder)), readUpload)
  unpacker.readHeader()
  const format: unknown = unpacker.readValue()
  if (format === NEWER) return undefined
  const data = format === FORMAT ? (unpacker.readValue() as { tenants: Map<string, unknown> }) : undefined
  if (!data || unpacker.readValue() !== END) throw new Error('it is damaged')
  return { ...data, tenants: Object.fromEntries(data.tenants) }
}

/** It would go on writing its own file, which nobody reads any more. */
function refuseIfRunning(file: string) {
  const owner = existsSync(file) ? parseInt(readFileSync(file, 'utf8'), 10) : process.pid
  if (owner === process.pid) return
  try {
    process.kill(owner, 0)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EPERM') return
  }
  throw new Error(
    `an earlier version still uses it (process ${owner}). End that one; if it is something else, delete ${file}`,
  )
}

/**
 * To be called once all of it is kept in the new way. An earlier version that is started again refuses the folder then: if its
 * own file were missing, it would begin with new organisations there, and delete the uploads.
 */
export function closeToEarlier(folder: string) {
  const packer = new Serializer()
  packer.writeHeader()
  packer.writeValue(NEWER)
  writeFileSync(fileIn(folder), packer.releaseBuffer())
  rmSync(ownerIn(folder), { force: true })
}
