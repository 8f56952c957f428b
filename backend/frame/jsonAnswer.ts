import { createMiddleware } from 'hono/factory'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import type { CallEnv } from './call'
import { SLICE } from './inSlices'

/** Answers are records, lists of them, or records of lists: what lies in those is written as a whole. */
const DEEPEST = 2

function* partsOf(value: unknown, depth = 0): Generator<string> {
  if (typeof value !== 'object' || value === null || depth === DEEPEST) return yield JSON.stringify(value) ?? 'null'
  const isList = Array.isArray(value)
  let before = isList ? '[' : '{'
  for (const [name, part] of Object.entries(value)) {
    if (part === undefined && !isList) continue
    yield isList ? before : `${before}${JSON.stringify(name)}:`
    yield* partsOf(part, depth + 1)
    before = ','
  }
  yield `${before === ',' ? '' : before}${isList ? ']' : '}'}`
}

/** To encode so many letters takes a moment, too. */
const LONGEST_PIECE = 1_000_000

/** Writes for a moment at a time. */
function* piecesOf(value: unknown): Generator<string, string> {
  let text = ''
  let end = performance.now() + SLICE
  for (const part of partsOf(value)) {
    text += part
    if (text.length < LONGEST_PIECE && performance.now() < end) continue
    yield text
    text = ''
    end = performance.now() + SLICE
  }
  return text
}

/** What is ready goes to the client before the next piece is written, and everybody else gets answers in between. */
function streamOf(first: IteratorResult<string, string>, pieces: Generator<string, string>) {
  const encoder = new TextEncoder()
  let piece = first
  return new ReadableStream<Uint8Array>({
    async pull(controller) {
      controller.enqueue(encoder.encode(piece.value))
      if (piece.done) return controller.close()
      await new Promise(setImmediate)
      piece = pieces.next()
    },
  })
}

/** Lists can hold hundreds of texts as long as books: answers that take longer to write leave in pieces. */
export const answerInPieces = createMiddleware<CallEnv>(async (call, next) => {
  const json = (value: unknown, status?: ContentfulStatusCode, more?: Record<string, string>) => {
    const pieces = piecesOf(value)
    const first = pieces.next()
    const body = first.done ? first.value : streamOf(first, pieces)
    return call.body(body, status, { ...more, 'Content-Type': 'application/json' })
  }
  Object.assign(call, { json })
  await next()
})
