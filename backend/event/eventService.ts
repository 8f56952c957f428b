/*
 * Answers the calls that list, make, change, publish, cancel and delete events, and moves what is
 * over to the archive. A call that changes something reads its body first, then finds the event
 * and checks the rights, changes the stored record in place and touches it, so that the change
 * feed brings it to clients. Events begin as drafts, and members hear of changes only once they
 * are published. Publishing, canceling and deleting have no way back here.
 */
import { Hono } from 'hono'
import { answerFile, calendarFile } from '../calendar/calendarFile'
import { feedFor } from '../document/feeds'
import { noteAct } from '../frame/acts'
import { bodyOf, refuse, signedInAs, textOf, textsOf, type Call, type CallEnv, type Sent } from '../frame/call'
import { everyMinute } from '../frame/duties'
import { edit } from '../frame/edits'
import { groupOfCall, mayMakeEvents } from '../frame/membership'
import { createdByClients } from '../frame/sentBefore'
import { newId, now, type Tenant } from '../frame/tenant'
import { eachAlone } from '../frame/unattended'
import { takeBack, withdrawBadge } from '../notification/badges'
import { announceChange } from './announce'
import { fileEntryOf } from './calendarFeed'
import { documentsFrom, labelDocuments, trashDocuments } from './eventDocuments'
import { eventOfCall, ownEventOfCall } from './eventOfCall'
import { choicesFrom, detailsFrom, scheduleFrom } from './eventFields'
import {
  addEvent,
  allEvents,
  eventFor,
  findEvent,
  lastMomentOf,
  maySee,
  renewPolls,
  touchEvent,
  type StoredEvent,
} from './events'
import { remindOfEvents } from './reminders'
import { replyCalls } from './replyCalls'
import { dropLeavers, presumeReplies, presumeRepliesOf } from './replies'

export const eventService = new Hono<CallEnv>().route('/', replyCalls)

/* Lists and records */

eventService.get('/user/:userId', (call) => {
  const { tenant, me } = signedInAs(call, call.req.param('userId'))
  // Comes before the feed is read: the events that it touches have their new change number when
  // isNews judges them.
  presumeRepliesOf(tenant, me)
  const { lastUpdate, isNews } = feedFor(tenant, me, call.req.query('lastUpdate'))
  // Deleted events stay in this list, unlike in the one below. eventFor cuts them down to a few
  // fields, from which clients learn that they are gone.
  const changed = allEvents(tenant).filter(
    (event) => isNews(event.groupId, event.change) && maySee(tenant, tenant.groups.get(event.groupId)!, me, event),
  )
  return call.json({ lastUpdate, userEventResponse: changed.map((event) => eventFor(tenant, me, event)) })
})

eventService.get('/group/:groupId/:list{future|archive}', (call) => {
  const { tenant, me, group } = groupOfCall(call)
  const archived = call.req.param('list') === 'archive'
  const events = allEvents(tenant).filter(
    (event) =>
      event.groupId === group.id &&
      event.archived === archived &&
      !event.markedAsTrash &&
      maySee(tenant, group, me, event),
  )
  return call.json(events.map((event) => eventFor(tenant, me, event)))
})

eventService.get('/:eventId/group/:groupId', (call) => eventOfCall(call).answer())

eventService.get('/:eventId/group/:groupId/ical', (call) => {
  const { tenant, me, event } = eventOfCall(call)
  if (event.state === 'VOTE') refuse(400, 'there is no date yet')
  return answerFile(call, calendarFile([fileEntryOf(tenant, me, event)]))
})

/* Making and changing */

const created = createdByClients('events')

/**
 * The picked fields are those that neither create nor the defaults of addEvent fill in.
 */
type OwnFields = Partial<StoredEvent> & Pick<StoredEvent, 'name' | 'description' | 'options' | 'reminder' | 'state'>

function create(call: Call, body: Sent, fields: OwnFields) {
  const { tenant, me, group } = groupOfCall(call)
  if (!mayMakeEvents(tenant, group, me)) refuse(400, 'you may not make events here')
  // A client that sends the same cmId again gets the event of its first call, as it is now, and no
  // second one. An id noted for an event of another group doesn't count.
  const sentBefore = findEvent(tenant, created.find(tenant, me, body.cmId) ?? '')
  if (sentBefore?.groupId === group.id) return call.json(eventFor(tenant, me, sentBefore))
  const event = addEvent(tenant, {
    id: newId('e'),
    groupId: group.id,
    documentGalleryIds: documentsFrom(tenant, group.id, textsOf(body.documentGalleryIds)),
    createdBy: me.id,
    timeZone: me.timezone,
    ...fields,
  })
  created.note(tenant, me, body.cmId, event.id, event)
  return call.json(eventFor(tenant, me, event))
}

eventService.post('/group/:groupId', async (call) => {
  const body = await bodyOf(call)
  return create(call, body, { state: 'VOTE', ...detailsFrom(body), ...choicesFrom(body) })
})

eventService.post('/group/:groupId/final', async (call) => {
  const body = await bodyOf(call)
  // Unlike a poll that is made final, this leaves fromVote false, so presumeRepliesOf can also say
  // yes for people who join later.
  return create(call, body, { state: 'FINALIZED', ...detailsFrom(body), ...scheduleFrom(body.date, body.location) })
})

/** Saves what an editor sends; `read` takes what only polls or only scheduled events have. */
function saveRoute(
  path: string,
  state: StoredEvent['state'],
  read: (body: Sent, event: StoredEvent) => Partial<StoredEvent>,
) {
  eventService.put(path, async (call) => {
    const body = await bodyOf(call)
    // Looked up only after the body has arrived. Nothing is awaited from here on, so the event
    // can't change between these checks and the save.
    const { tenant, me, group, event, answer } = ownEventOfCall(call)
    // Meets an editor who still has the poll open while an owner has made it final: saving the
    // choices now would change nothing that counts.
    if (event.state !== state) refuse(409, 'the poll is closed')
    if (event.canceled) refuse(400, 'the event is canceled')
    const ids = textsOf(body.documentGalleryIds)
    const documentGalleryIds = documentsFrom(tenant, group.id, ids, event.id)
    // All that can refuse the content is read before the edit begins, so a bad price or choice
    // costs the event neither fields nor files.
    const changes = { ...detailsFrom(body), ...read(body, event), documentGalleryIds }
    const isNews = edit(event, body, () => {
      // Has to come before the assignment, since it goes through the old list of files. With a and
      // b stored and b and c sent, a is deleted; after the assignment it would no longer be found.
      trashDocuments(tenant, event, documentGalleryIds)
      Object.assign(event, changes)
    })
    // New files don't name their event yet, and the old ones may still carry its former name.
    labelDocuments(tenant, event)
    touchEvent(tenant, event)
    const kind = state === 'VOTE' ? 'EVENT_UPDATED_VOTE' : 'EVENT_UPDATED_FINALIZED'
    if (event.published && isNews) announceChange(tenant, event, me, kind, textOf(body.message))
    return answer()
  })
}
saveRoute('/:eventId/group/:groupId', 'VOTE', choicesFrom)
saveRoute('/:eventId/group/:groupId/finalization/selection', 'FINALIZED', ({ selectedDate, selectedLocation }) =>
  scheduleFrom(selectedDate, selectedLocation),
)

eventService.put('/:eventId/group/:groupId/publication', async (call) => {
  const { message } = await bodyOf(call)
  const { tenant, me, event, answer } = ownEventOfCall(call)
  if (event.published) return answer() // the first answer was lost on the way
  // labelDocuments reads this flag to take the draft mark off the files, so it is set first.
  event.published = true
  event.publishedAt = new Date(now()).toISOString()
  noteAct(tenant, me.id, event.state === 'VOTE' ? 'pollPublishedCount' : 'fixPublishedCount')
  // In a poll this fills in missing votes with yes, in a scheduled event missing answers with JOIN
  // and no guests. What somebody has already said stays.
  presumeReplies(tenant, event)
  labelDocuments(tenant, event)
  touchEvent(tenant, event)
  announceChange(tenant, event, me, event.state === 'VOTE' ? 'EVENT_NEW' : 'EVENT_FINALIZED', textOf(message))
  return answer()
})

eventService.put('/:eventId/group/:groupId/cancellation', async (call) => {
  const { message } = await bodyOf(call)
  const { tenant, me, event, answer } = ownEventOfCall(call)
  // A draft can be deleted instead. A canceled event remains visible, but takes no more edits,
  // votes or answers.
  if (!event.published) refuse(400, 'nobody knows of the event yet')
  if (event.canceled) return answer()
  event.canceled = true
  touchEvent(tenant, event)
  announceChange(tenant, event, me, 'EVENT_CANCELED', textOf(message))
  return answer()
})

eventService.put('/:eventId/group/:groupId/trash', async (call) => {
  const { markedAsTrash, message } = await bodyOf(call)
  const { tenant: ownTenant } = groupOfCall(call)
  // Asked before ownEventOfCall, which would answer 404 for a deleted event. A repeated call thus
  // ends like the first.
  if (findEvent(ownTenant, call.req.param('eventId'))?.markedAsTrash) return call.body(null, 204) // deleted before
  const { tenant, me, event } = ownEventOfCall(call)
  if (markedAsTrash !== true) refuse(400, 'events can only be deleted here')
  // The record itself stays in the store, for the feed has to tell clients of the deletion.
  event.markedAsTrash = true
  trashDocuments(tenant, event)
  touchEvent(tenant, event)
  if (event.published) announceChange(tenant, event, me, 'EVENT_DELETED', textOf(message))
  withdrawBadge(tenant, 'group', event.groupId, event.id)
  return call.body(null, 204)
})

/**
 * What is over is in the archive, and nothing else: an event that a wrong clock has moved there comes back with the right one.
 * Drafts stay with those who can give them another date, or delete them.
 */
function archivePast(tenant: Tenant) {
  eachAlone(allEvents(tenant), (event) => {
    // A poll is over only after the last of its dates: with dates that end on 3 and 10 May, it
    // stays until the 10th has passed. A scheduled event goes by its selected end.
    const isOver = event.published && lastMomentOf(tenant, event) <= now()
    // Only events that change sides go on. Otherwise each minute would give all of them a new
    // change number and send them to the clients again.
    if (event.markedAsTrash || event.archived === isOver) return
    event.archived = isOver
    // Happens only on the way into the archive, so the answers of people who leave the group
    // afterwards remain. An event that comes back doesn't regain those dropped.
    if (isOver) dropLeavers(tenant, event)
    touchEvent(tenant, event)
    // Its numbers would lead to a list that no longer has it.
    if (isOver) takeBack(tenant, { topType: 'group', topId: event.groupId, id: event.id }, () => true)
  })
}

/** Begins to move events that are over to the archive, and to remind people of the others. */
export function startEvents(tenant: Tenant) {
  renewPolls(tenant)
  // The first pass is made at once, to catch up on what ended while the service wasn't running.
  archivePast(tenant)
  everyMinute(tenant, () => archivePast(tenant))
  remindOfEvents(tenant) // after that: nobody is reminded of what is over
}
