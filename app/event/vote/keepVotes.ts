import { appEvents } from '@/shell/events'
import type { Id } from '@/shell/records'
import { keptForm } from '@/ui/modal/keptForm'
import type { Ballot } from './useBallot'
import type { Choices } from './votes'

/** Brings back the votes that weren't saved when something else closed the dialog, such as the end of the session. */
export function keepVotes(eventId: Id, ballots: Record<'dates' | 'locations', Ballot>) {
  const kept = keptForm<Record<keyof typeof ballots, Choices>>({
    name: `eventVotes/${eventId}`,
    fields: ['dates', 'locations'],
  })
  const choices = () => ({ dates: { ...ballots.dates.choices }, locations: { ...ballots.locations.choices } })
  const before = choices()
  const written = kept.take(before)
  Object.assign(ballots.dates.choices, written?.dates)
  Object.assign(ballots.locations.choices, written?.locations)
  appEvents.use('close-all-modals', () => kept.keep(choices(), before, before))
}
