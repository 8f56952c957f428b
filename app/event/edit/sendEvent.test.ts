// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { beforeAll, expect, test, vi } from 'vitest'
import type { GroupRecord } from '../data/Event'
import { allEvents } from '../../../backend/event/events'
import { additions } from '@/shell/http/additions'
import { EventCacheService } from '../data/EventCacheService'
import * as eventStore from '../data/eventStore'
import { firstPeriod, newEvent } from './editedEvent'
import { sendEvent } from './sendEvent'

const backend = useBackend(EventCacheService.start)
beforeAll(async () => {
  await backend.signInHere('mara')
  await vi.waitUntil(eventStore.lastUpdate) // a sign-in empties the caches a moment later
})

test.each([
  ['knows its number', true],
  ['doesn’t', false],
])('a new event whose answer gets lost is there once on a server that %s', async (_name, areTaken) => {
  // The flag is also part of the name, so the count at the end finds the event of this run and not
  // that of the other row.
  additions.areTaken = areTaken
  const event = { ...newEvent('g1', 'FINALIZED'), ...firstPeriod(), name: `Picnic ${areTaken}` }
  await backend.cause('lose', { match: 'POST /service/event' })
  // The save counts as done although its answer never came.
  expect(await sendEvent({ id: 'g1' } as GroupRecord, event)).toMatchObject({ isDone: true })
  // Exactly one rules out both failures: an event that never arrived, and a second copy made by
  // sending it again.
  expect(allEvents(backend.tenant()).filter(({ name }) => name === event.name)).toHaveLength(1)
})
