// @vitest-environment node
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { KeptBytes } from './keptBytes'

// Reads a real file through a stream and cancels twice: once after the first portion has come,
// once while the file is still being opened. The spied `open` works as usual but keeps its
// results, so the handles can be looked at afterwards.
vi.mock('node:fs/promises', { spy: true })

test('the file is closed for whoever goes away, also while it is being opened', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tellimora-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'film')
  writeFileSync(file, new Uint8Array(1_000_000))

  for (const hasBegun of [true, false]) {
    const reader = new KeptBytes(file, 1_000_000).stream(0, 1_000_000).getReader()
    await Promise.resolve() // a stream begins a moment after it was made
    const first = reader.read()
    // A portion is 262,144 of the 1,000,000 bytes, so the file is still open here.
    if (hasBegun) await first
    await reader.cancel()
  }

  const opened = await Promise.all(vi.mocked(open).mock.results.map(({ value }) => value))
  expect(opened).toHaveLength(2)
  // A closed handle has -1 as its `fd`.
  await expect.poll(() => opened.map(({ fd }) => fd)).toEqual([-1, -1])
})
