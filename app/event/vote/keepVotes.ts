import { appEvents } from '@/shell/events'
import type { Id } from '@/shell/records'
import { keptForm } from '@/ui/modal/keptForm'
import type { Ballot } from './useBallot'
import type { Choices, VoteOption } from './votes'

/** What an option is known by: a date that somebody moves to another day keeps its id, but not what was said of it. */
const keyOf = ({ id, date }: VoteOption) => [id, date?.dateInfos?.startAsRealDate.toDateString()].join(' ')

const choicesOf = ({ options, choices }: Ballot): Choices =>
  Object.fromEntries(options.flatMap((option) => (option.id in choices ? [[keyOf(option), choices[option.id]!]] : [])))

function restore({ options, choices }: Ballot, written: Choices = {}) {
  for (const option of options) if (keyOf(option) in written) choices[option.id] = written[keyOf(option)]!
}

/** Brings back the votes that weren't saved when something else closed the dialog, such as the end of the session. */
export function keepVotes(eventId: Id, ballots: Record<'dates' | 'locations', Ballot>) {
  const kept = keptForm<Record<keyof typeof ballots, Choices>>({
    name: `eventVotes/${eventId}`,
    fields: ['dates', 'locations'],
  })
  const choices = () => ({ dates: choicesOf(ballots.dates), locations: choicesOf(ballots.locations) })
  const before = choices()
  const written = kept.take(before)?.edited
  restore(ballots.dates, written?.dates)
  restore(ballots.locations, written?.locations)
  appEvents.use('close-all-modals', (data) => void (data?.asks || kept.keep(choices(), before, before)))
}
