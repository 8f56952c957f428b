import { readFileSync } from 'node:fs'
import { open, type FileHandle } from 'node:fs/promises'

export type Bytes = Uint8Array<ArrayBuffer>

/** So much of a file is in memory while it is sent. */
const PORTION = 256 * 1024

/** Bytes that lie in a file of their own, which is read when somebody asks for them: all together can be more than memory holds. */
export class KeptBytes {
  readonly #file: string

  constructor(
    file: string,
    readonly length: number,
  ) {
    this.#file = file
  }

  read(): Bytes {
    try {
      return new Uint8Array(readFileSync(this.#file))
    } catch (error) {
      console.error(`An upload can't be read: ${(error as Error).message}`)
      return new Uint8Array()
    }
  }

  /** The part from one byte up to another, for somebody who takes it as slowly as a phone does. */
  stream(start: number, end: number) {
    let opened: Promise<FileHandle> | undefined
    let at = start
    /** Whoever goes away can do so while the file is still being opened. */
    const close = async () => (await opened)?.close()
    return new ReadableStream<Bytes>(
      {
        pull: async (stream) => {
          opened ??= open(this.#file)
          const file = await opened
          const portion = new Uint8Array(Math.min(PORTION, end - at))
          const { bytesRead } = await file.read(portion, 0, portion.length, at)
          at += bytesRead
          if (bytesRead) stream.enqueue(portion.subarray(0, bytesRead))
          if (bytesRead && at < end) return
          stream.close()
          await file.close()
        },
        cancel: close,
      },
      { highWaterMark: 0 }, // nothing is opened for who wants only the head
    )
  }
}

export const readBytes = (content: Bytes | KeptBytes) => (content instanceof KeptBytes ? content.read() : content)
