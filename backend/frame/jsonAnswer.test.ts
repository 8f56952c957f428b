// @vitest-environment node
import { Hono } from 'hono'
import { expect, test, vi } from 'vitest'
import type { CallEnv } from './call'
import { answerInPieces } from './jsonAnswer'

test('long texts leave in pieces that are encoded in a moment, however quickly they are written', async () => {
  // While the clock stands still, no slice of time runs out: only its length ends a piece.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0)
  const texts = Array.from({ length: 20 }, () => 'a'.repeat(400_000))
  const app = new Hono<CallEnv>().use(answerInPieces).get('/', (call) => call.json({ texts }))
  const pieces: Uint8Array[] = []
  for await (const piece of (await app.request('/')).body!) pieces.push(piece)
  clock.mockRestore()
  // A piece ends once it has 1,000,000 letters: the third text of 400,002 with its quotes brings
  // the first piece to about 1,200,000.
  expect(Math.max(...pieces.map(({ length }) => length))).toBeLessThan(2_000_000)
  expect(JSON.parse(Buffer.concat(pieces).toString())).toEqual({ texts })
})
