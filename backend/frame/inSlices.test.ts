// @vitest-environment node
import { expect, test } from 'vitest'
import { inSlices } from './inSlices'

test('lets others in between, and ends when nobody wants it any more', async () => {
  const seen: unknown[] = []
  let wanted = true
  const busy = (entry: number) => {
    seen.push(entry)
    // Each entry outlasts the 10 ms of SLICE, so a slice takes only one.
    for (const end = performance.now() + 11; performance.now() < end;);
  }
  const finished = new Promise<void>((done) => inSlices([1, 2, 3], busy, done, () => wanted))
  // Queued behind the slice that takes 2, so it comes before 3.
  setImmediate(() => seen.push('somebody else'))
  await finished
  expect(seen).toEqual([1, 2, 'somebody else', 3])

  inSlices(
    [4, 5],
    busy,
    () => seen.push('done'),
    () => wanted,
  )
  // 4 ran within the call itself; the queued slice stops before 5, without calling `done`.
  wanted = false
  await new Promise((resolve) => setTimeout(resolve))
  expect(seen.slice(4)).toEqual([4])
})
