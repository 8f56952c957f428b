import type { Call } from '../frame/call'
import { answerOf } from './content'
import type { StoredFile } from './files'

/** Twice what is asked for: no screen of today has one pixel for each. */
const PREVIEW = 820
const WEEK = 'private, max-age=604800'

/**
 * The types that browsers show without a danger to our pages. All else is handed out for saving: a page could run a script from
 * here, and so could whatever calls itself "+xml".
 */
const SHOWN = /^(image\/(jpeg|png|gif|webp|avif|bmp)|(video|audio)\/[\w.-]+|application\/pdf)$/

/** The part of a file that is asked for, as "bytes=0-99", "bytes=100-" or "bytes=-50"; nothing when it is the whole. */
function rangeIn(header: string | undefined, size: number) {
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? []
  if (!first && !last) return undefined
  const start = first ? Number(first) : Math.max(size - Number(last), 0)
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1
  return { start, end, isPossible: start <= end && start < size }
}

/** The bytes of a file, or the part that a player asks for. */
export async function answerWithFile(call: Call, file: StoredFile, isPreview: boolean) {
  const { size, partOf } = await answerOf(file, isPreview ? PREVIEW : undefined)
  const isShown = SHOWN.test(file.mimeType)
  const headers: Record<string, string> = {
    'Content-Type': isShown ? file.mimeType : 'application/octet-stream',
    'Accept-Ranges': 'bytes',
    // Whole files must be asked for each time: that is how we hear that somebody has opened one.
    'Cache-Control': isPreview ? WEEK : 'no-cache',
  }
  if (!isShown) headers['Content-Disposition'] = 'attachment'
  const range = rangeIn(call.req.header('Range'), size)
  if (!range) return call.body(partOf(), 200, { ...headers, 'Content-Length': `${size}` })
  if (!range.isPossible) return call.body(null, 416, { 'Content-Range': `bytes */${size}` })
  const { start, end } = range
  headers['Content-Range'] = `bytes ${start}-${end}/${size}`
  return call.body(partOf(start, end + 1), 206, { ...headers, 'Content-Length': `${end + 1 - start}` })
}
