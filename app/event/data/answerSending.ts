import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { createOutbox } from '@/shell/outbox/createOutbox'
import type { Id, ServerDate } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'
import { createRealDate, isAllDay } from '@/ui/date-choice/serverDates'
import type { Event, EventRecord, PossibleEventDate, PossibleLocation } from './Event'
import * as eventChanges from './eventChanges'
import { EventDataService } from './EventDataService'
import * as eventLoading from './eventLoading'
import * as eventOperations from './eventOperations'
import * as eventStore from './eventStore'
import { unsentAnswers, type UnsentAnswer } from './unsentAnswers'

const timeOf = (date?: ServerDate) => date && [+createRealDate(date), isAllDay(date)]

/** What an answer is about: whoever comes on Tuesday hasn't said so of Friday. Servers order the fields of a record as they like. */
export const termsOf = ({ selectedDate, selectedEnd, selectedLocation, price }: EventRecord) =>
  [timeOf(selectedDate), timeOf(selectedEnd), selectedLocation, price?.amount, price?.currency].join('\n')

/** The options as people vote on them: a moved date keeps its id, but a vote for it would say something else. */
export const choicesIn = ({ possibleEventDates, possibleLocations }: Event) =>
  [
    ...possibleEventDates.map(({ id, date, end }) => [id, +createRealDate(date), isAllDay(date), +createRealDate(end)]),
    ...possibleLocations.map(({ id, location }) => [id, location]),
  ]
    .map((choice) => choice.join())
    .toSorted()
    .join('\n')

/** Others have changed the event since the user has looked: the answer would say something else. */
export class EventChanged extends Error {
  constructor(readonly now: Event) {
    super('The event has changed')
  }
}

const supported = (options: (PossibleEventDate | PossibleLocation)[]) =>
  options.flatMap(({ id, currentUserHasPositivelyVoted }) => (id && currentUserHasPositivelyVoted ? [{ id }] : []))

async function deliver({ cmId: eventId, groupId, seen, participation }: UnsentAnswer) {
  const group = { id: groupId }
  const now = (await eventLoading.load(groupId, eventId))?.event
  if (participation) {
    if (now && termsOf(now) !== seen) throw new EventChanged(now)
    return eventOperations.saveUserParticipation(group, eventId, participation)
  }
  if (now?.state === 'VOTE' && choicesIn(now) !== seen) throw new EventChanged(now)
  // The votes are in the record already, beside those that the user has given on another device.
  return eventOperations.vote(
    group,
    eventId,
    supported(now?.possibleEventDates ?? []),
    supported(now?.possibleLocations ?? []),
  )
}

/** Shows again what the server has. */
async function takeBack(answer: UnsentAnswer) {
  const asked = eventStore.order.ask()
  try {
    const record = await sameSession(EventDataService.load(answer.groupId, answer.cmId))
    eventChanges.mergeOne(record, asked, true)
  } catch (error) {
    if (ServerErrorService.notFound(error)) eventChanges.dropAnswer(answer)
  }
}

const outbox = createOutbox(unsentAnswers, deliver, { refused: (answer) => void takeBack(answer) })

/** Sends what users say to events, one answer to each. */
export const answerSending = {
  start: outbox.start,
  /** Resolves with nothing when it takes longer: the event shows the answer already, and it follows by itself. */
  async send(groupId: Id, eventId: Id, answer: Pick<UnsentAnswer, 'seen' | 'participation' | 'votes'>) {
    const name = eventStore.find(groupId, eventId)?.event.name
    const sending = outbox.send({ cmId: eventId, groupId, name, ...answer })
    const sent = unsentAnswers.find(eventId)!
    eventChanges.showAnswer(groupId, eventId)
    try {
      return await sending
    } catch (error) {
      if (unsentAnswers.has(sent)) unsentAnswers.remove(sent) // its writer hears of it; a newer one stays
      throw error
    }
  },
}
