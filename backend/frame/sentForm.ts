import { refuse, type Call } from './call'
import type { Bytes } from './store/keptBytes'

/** A part of a form: a value, or a file with its name and type. */
export interface Part {
  filename?: string
  type: string
  bytes: Bytes
}

/** The app sends three parts, each with a head of a few lines. */
const MOST_PARTS = 10
const LONGEST_HEAD = 4000

/** A copy of a large file takes time. What is small beside the rest of the form doesn't hold that in memory. */
const partOf = (form: ArrayBuffer, start: number, end: number) =>
  end - start > form.byteLength / 2 ? new Uint8Array(form, start, end - start) : new Uint8Array(form.slice(start, end))

/**
 * Reads a form with files, "multipart/form-data". The reader that comes with Node would hold everybody up: for seconds at a
 * large file, for a minute at many small parts.
 */
export async function sentForm(call: Call) {
  const type = call.req.header('Content-Type') ?? ''
  const [, quoted, plain] = /;\s*boundary=(?:"([^"]{1,70})"|([^\s;"]{1,70}))/i.exec(type) ?? []
  const mark = `--${quoted ?? plain}`
  const sent = await call.req.arrayBuffer()
  const body = Buffer.from(sent)
  const parts = new Map<string, Part>()
  let at = body.subarray(0, LONGEST_HEAD).indexOf(mark)
  for (let count = 0; at >= 0 && count < MOST_PARTS; count++) {
    at += mark.length
    if (body.toString('latin1', at, at + 2) === '--') return parts
    const length = body.subarray(at, at + LONGEST_HEAD).indexOf('\r\n\r\n')
    if (length < 0) break
    const head = body.toString('utf8', at, at + length)
    const valueOf = (field: RegExp) => field.exec(head)?.[1]
    const start = at + length + 4
    const end = body.indexOf(`\r\n${mark}`, start)
    parts.set(valueOf(/[;\s]name="([^"]*)"/i) ?? '', {
      filename: valueOf(/[;\s]filename="([^"]*)"/i),
      type: valueOf(/^content-type:\s*([\w.+-]+\/[\w.+-]+)/im) ?? '',
      bytes: partOf(sent, start, Math.max(start, end)),
    })
    at = end < 0 ? end : end + 2
  }
  return refuse(400, 'no form')
}
