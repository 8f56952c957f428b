// @vitest-environment node
import { expect, test, vi } from 'vitest'
import { doDuties, everyMinute } from './duties'
import { inSlices } from './inSlices'
import type { Tenant } from './tenant'

// Both ways of working are tried with the same `work`: a list in slices, and two duties of one
// tenant. Entry 5 throws before 6 has its turn.
test('what fails by itself holds up neither the rest of a list nor other duties', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue()
  const seen: number[] = []
  const work = (entry: number) => {
    if (entry % 2) throw new Error('odd')
    seen.push(entry)
  }
  await new Promise<void>((done) => inSlices([1, 2, 3, 4], work, done))
  const tenant = {} as Tenant
  for (const entry of [5, 6]) everyMinute(tenant, () => work(entry))
  doDuties(tenant)
  // 1, 3 and 5 throw and are logged, three in all.
  expect([seen, log.mock.calls.length]).toEqual([[2, 4, 6], 3])
})
