import { Deserializer, Serializer } from 'node:v8'

/** Grows when older versions of the back end could no longer read what this one writes. */
const FORMAT = 1
const END = 'end'

/** The name of an upload's own file; nothing for other bytes. */
export type NameOf = (bytes: Uint8Array) => string | undefined

class Packer extends Serializer {
  /** Missing in the types of Node. */
  declare _setTreatArrayBufferViewsAsHostObjects: (isOn: boolean) => void
  constructor(private readonly nameOf: NameOf) {
    super()
    this._setTreatArrayBufferViewsAsHostObjects(true)
  }
  /** Called for bytes of any kind. */
  _writeHostObject(bytes: Uint8Array) {
    const name = this.nameOf(bytes)
    const content = name === undefined ? bytes : Buffer.from(name)
    this.writeUint32(Number(name === undefined))
    this.writeUint32(content.length)
    this.writeRawBytes(content)
  }
}

class Unpacker extends Deserializer {
  constructor(
    packed: Buffer,
    private readonly readUpload: (name: string) => Uint8Array,
  ) {
    super(packed)
  }
  _readHostObject() {
    const isInside = this.readUint32() === 1
    const content = this.readRawBytes(this.readUint32())
    return isInside ? new Uint8Array(content) : this.readUpload(content.toString())
  }
}

/** Records with all that they share, as bytes. */
export function pack(data: unknown, nameOf: NameOf): Buffer {
  const packer = new Packer(nameOf)
  packer.writeHeader()
  for (const part of [FORMAT, data, END]) packer.writeValue(part)
  return packer.releaseBuffer()
}

/** Fails when anything is missing, and when a newer version has written it. */
export function unpack(packed: Buffer, readUpload: (name: string) => Uint8Array): unknown {
  const unpacker = new Unpacker(packed, readUpload)
  unpacker.readHeader()
  const format: unknown = unpacker.readValue()
  if (typeof format !== 'number') throw new Error('it is damaged')
  if (format > FORMAT) throw new Error('a newer version of Tellimora has written it')
  const data: unknown = unpacker.readValue()
  if (unpacker.readValue() !== END) throw new Error('it is damaged')
  return data
}
