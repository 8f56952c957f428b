/** Keeps up with the time while the app is open. */
import { watch } from 'vue'
import { appEvents } from '@/shell/events'
import { serverClock } from '@/shell/http/serverClock'
import type { Id, Ms } from '@/shell/records'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { Event } from './Event'
import * as eventChanges from './eventChanges'
import * as eventLoading from './eventLoading'
import { EventService } from './EventService'
import * as eventStore from './eventStore'

const MINUTE = 60_000

/** When the day began here: elsewhere, where phones travel with the app open, it is another moment. */
const startOfToday = () => new Date().setHours(0, 0, 0, 0)
let day: Ms
/** Events that are over, and were asked for since: the server decides when they move to the archive. */
const askedFor = new Set<Id>()

/** Derives all events anew: their moments belong to a time zone. */
function deriveAll() {
  day = startOfToday()
  const lists = [eventStore.events, eventStore.archived]
  for (const { event } of lists.flatMap((map) => Object.values(map)).flat()) EventService.initDates(event)
  for (const groupId of new Set(lists.flatMap((map) => Object.keys(map)))) eventStore.sort(groupId)
}

const upcoming = () => Object.values(eventStore.events).flat()

const followClock = () => void (day === startOfToday() || deriveAll())

function look() {
  followClock()
  const isOver = ({ latestDate }: Event, since = 0) => Date.parse(latestDate!) < serverClock.now() - since
  const over = upcoming().filter(({ event }) => isOver(event) && !askedFor.has(event.id))
  // The server looks once a minute, too: at the first time it may not have moved the event yet.
  for (const { event } of over) if (isOver(event, MINUTE)) askedFor.add(event.id)
  if (over.length) void eventLoading.refreshEvents()
}

let timer: ReturnType<typeof setTimeout>

/** Ends votes at the moment of their deadline: whoever filled in a ballot after it couldn't save it. */
function endVotes() {
  clearTimeout(timer)
  const wrong = upcoming().filter(({ event, isVoteOver }) => isVoteOver !== EventService.isVoteOver(event))
  for (const wrapper of wrong) EventService.initEventWrapper(wrapper)
  if (wrong.length) return eventChanges.announce([...new Set(wrong.map(({ event }) => event.groupId))]) // and on from there
  const open = upcoming().filter(({ event, isVoteOver }) => event.reminder?.voteTimeLimit && !isVoteOver)
  const next = Math.min(...open.map(({ event }) => Date.parse(event.reminder.voteTimeLimit!)))
  // A timer stands still while the device sleeps, and can't wait for months.
  if (open.length) timer = setTimeout(endVotes, Math.min(next + 1 - serverClock.now(), MINUTE))
}

export function start() {
  deriveAll()
  ZvUpdateService.onStartup('past-events', look) // some events of the last run are over by now
  ZvUpdateService.onInterval('events', look, MINUTE, true)
  appEvents.on('events:refreshed', endVotes)
  watch(() => serverClock.at(0), endVotes) // the first answer tells what is wrong with this device's clock
  // After a night or a flight the clocks show something else at once.
  ZvUpdateService.onResumeOrOnline('event-clock', () => {
    followClock()
    endVotes()
  })
  endVotes()
}
