// @vitest-environment node
import { mkdtempSync, rmSync, type StatsFs } from 'node:fs'
import { statfs } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openUnfinished } from './unfinished'

// With `spy`, the real functions still run, so `writeFile` does write to the folder; only `statfs`
// gets a made-up answer below.
vi.mock('node:fs/promises', { spy: true })

test('uploads that come at once leave as much room as those that come one after the other', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tellimora-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  // 210 MB are free and 200 MB stay reserved: one upload leaves 204, two at once would leave 198.
  vi.mocked(statfs).mockResolvedValue({ bavail: 210, bsize: 1_000_000 } as StatsFs)
  const { write } = openUnfinished(join(folder, 'unfinished'))
  const upload = () => write(new Uint8Array(6_000_000))
  const atOnce = await Promise.allSettled([upload(), upload()])
  expect(atOnce.map(({ status }) => status).toSorted()).toEqual(['fulfilled', 'rejected'])
  // Passes only if both earlier calls, the refused one too, have given back their bytes.
  await upload()
})
