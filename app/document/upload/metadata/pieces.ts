/** What is read at once, in bytes: the parts of a picture are many and small. */
const WINDOW = 256 * 1024

/** Gives so many bytes from `at` on, fewer where the file ends. */
export type Read = (at: number, length: number) => Promise<DataView>

/** Reads a file in pieces: a film can be larger than the memory. */
export function readerOf(file: Blob): Read {
  let from = 0
  let bytes = new ArrayBuffer(0)
  return async (at, length) => {
    if (at < from || at + length > from + bytes.byteLength) {
      bytes = await file.slice(at, at + Math.max(length, WINDOW)).arrayBuffer()
      from = at
    }
    const start = Math.min(at - from, bytes.byteLength)
    return new DataView(bytes, start, Math.min(length, bytes.byteLength - start))
  }
}

export const bytesOf = ({ buffer, byteOffset, byteLength }: DataView) => new Uint8Array(buffer, byteOffset, byteLength)

/** Letters, as formats name their parts. */
export const textOf = (view: DataView, at = 0, length = view.byteLength - at) =>
  String.fromCharCode(...bytesOf(view).subarray(at, at + length))

export const codesOf = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0))

/** A part of a file that goes, or makes place for something else. One on whose place others rely becomes `blank`. */
export interface Edit {
  from: number
  to: number
  by?: Uint8Array<ArrayBuffer> | 'blank'
}
export type Edits = AsyncGenerator<Edit, void>

export const blank = (from: number, to: number): Edit => ({ from, to, by: 'blank' })

export function edited(file: Blob, edits: Edit[]): Blob {
  const parts: BlobPart[] = []
  let at = 0
  for (const { from, to, by } of edits.toSorted((a, b) => a.from - b.from)) {
    const start = Math.max(from, at) // careless writers let parts overlap
    const end = Math.min(to, file.size)
    if (end < start) continue
    parts.push(file.slice(at, start))
    if (by) parts.push(by === 'blank' ? new Uint8Array(end - start) : by.subarray(start - from))
    at = end
  }
  return new Blob([...parts, file.slice(at)], { type: file.type })
}
