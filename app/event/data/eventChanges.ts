/** The one way by which records come into the store and leave it. */
import { reactive, toRaw } from 'vue'
import { ZvDocumentCacheService } from '@/document/data/ZvDocumentCacheService'
import { ZvFileCacheService } from '@/document/data/ZvFileCacheService'
import { appEvents } from '@/shell/events'
import { quoted } from '@/shell/languages/quoted'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { Event, EventInfos, EventWrapper } from './Event'
import * as eventCalendar from './eventCalendar'
import { refreshDocumentInfos } from './eventDocuments'
import { EventService } from './EventService'
import * as eventStore from './eventStore'
import { addUnsentAnswer, unsentAnswers, type UnsentAnswer } from './unsentAnswers'

/** A record with what is derived from it, as a new object. */
export function initEventComplete(event: Event): EventWrapper {
  EventService.initEvent(event)
  const wrapper = reactive<EventWrapper>({ event })
  EventService.initEventWrapper(wrapper)
  return wrapper
}

/** Whether an event still takes answers of this kind. */
const isOpenFor = ({ votes }: UnsentAnswer, { markedAsTrash, canceled, archived, ...event }: Event) =>
  !markedAsTrash && !canceled && !archived && (!votes || (event.state === 'VOTE' && !EventService.isVoteOver(event)))

/** Nobody wants it any more: its writer couldn't send it again. Who still has the form open hears of it there. */
export function dropAnswer(answer: UnsentAnswer) {
  if (!unsentAnswers.has(answer)) return
  unsentAnswers.remove(answer)
  const event = answer.name ? quoted(answer.name) : t('common.label.event')
  const reason = answer.votes ? 'events.popup.body.vote_lost' : 'events.popup.body.answer_lost'
  void ZvPopupService.alert(t('events.label.answer_not_saved'), t(reason, { event }))
}

/**
 * Writes what the server knows of an event into its object, which is given back; nothing for a deleted one. `asked` is the
 * place of its request in the store's order: an answer that another one has overtaken changes nothing.
 */
function merge(record: Event, asked: number, isOwnChange = false): EventWrapper | undefined {
  const { id, groupId, archived, markedAsTrash } = record
  const held = eventStore.find(groupId, id)
  const answer = unsentAnswers.find(id)
  if (answer?.hasFailed && !isOpenFor(answer, record)) dropAnswer(answer)
  if (markedAsTrash) {
    // The list of the group can have taken the event away before, which doesn't tell deleted events from past ones.
    if (!forget(groupId, id)) void eventCalendar.removeUnknown(record)
    return undefined
  }
  if (!eventStore.order.isNews(id, asked)) return held
  // What is still on its way can have been answered before a change of our own.
  eventStore.order.note(id, isOwnChange ? undefined : asked)
  eventStore.deleted.delete(id) // a group can have taken the user back, and a draft can have been published
  addUnsentAnswer(record)
  if (!held) {
    const wrapper = initEventComplete(record)
    eventStore.place(wrapper)
    if (!archived) void eventCalendar.findEntry(wrapper)
    return wrapper
  }
  const before = toRaw(held.event)
  if (!isOwnChange && record.lastModified === before.lastModified) return held
  record.imageUrl ??= before.imageUrl // until the new one is known
  EventService.initEvent(record)
  held.event = record
  EventService.initEventWrapper(held)
  if (archived !== before.archived) eventStore.place(held)
  if (held.eventDocuments) void refreshDocumentInfos(held)
  void eventCalendar.follow(held, before)
  return held
}

/** Lets go of a deleted event. Tells whether it was there. */
function forget(groupId: Id, eventId: Id) {
  const held = eventStore.find(groupId, eventId)
  eventStore.markDeleted(eventId)
  if (!held) return false
  eventStore.remove(groupId, eventId)
  for (const galleryId of held.event.documentGalleryIds ?? [])
    ZvDocumentCacheService.removeDocumentFromCache(groupId, galleryId)
  void ZvFileCacheService.clearEventCache(groupId, eventId)
  void eventCalendar.remove(held)
  return true
}

/** Orders the lists of these groups, stores them and tells everybody. */
export function announce(groupIds: Id[]) {
  if (!groupIds.length) return
  for (const groupId of groupIds) eventStore.sort(groupId)
  eventStore.changed()
  appEvents.send(
    'events:refreshed',
    groupIds.map((groupId) => ({ groupId })),
  )
}

/** Whether an event is to be held: past ones are only of interest where somebody has looked at the past. */
const isWanted = ({ id, groupId, archived }: Event) =>
  !archived || Boolean(eventStore.archived[groupId] ?? eventStore.find(groupId, id))

/** Tells whether nothing of it was overtaken: what was could be the newest all the same. */
export function mergeAll(records: Event[], asked: number) {
  const wanted = records.filter(isWanted)
  const isWhole = wanted.every(({ id }) => eventStore.order.isNews(id, asked))
  for (const record of wanted) merge(record, asked)
  announce([...new Set(wanted.map(({ groupId }) => groupId))])
  return isWhole
}

/**
 * Takes over a whole list. `before` is the list from when the server was asked: what came since isn't in its answer yet,
 * and all else that is missing there has moved to the archive or is gone.
 */
export function replaceList(groupId: Id, records: Event[], asked: number, before: EventWrapper[] = []) {
  const present = new Set(records.map(({ id }) => id))
  for (const { event } of before) if (!present.has(event.id)) eventStore.remove(groupId, event.id)
  for (const record of records) merge(record, asked)
  announce([groupId])
}

export function mergeOne(record: Event, asked: number, isOwnChange = false) {
  const wrapper = merge(record, asked, isOwnChange)
  announce([record.groupId])
  return wrapper
}

/** Shows what the user has just answered. */
export function showAnswer(groupId: Id, eventId: Id) {
  const held = eventStore.find(groupId, eventId)
  if (!held) return
  addUnsentAnswer(held.event)
  EventService.initEventWrapper(held)
  announce([groupId])
}

/** To be called when the picture for which the event has waited is there, or won't come. */
export function imageSettled(groupId: Id, eventId: Id) {
  const held = eventStore.find(groupId, eventId)
  if (!held?.event.newEventOrUpdatedImageAndImageNotUploadedYet) return
  held.event.newEventOrUpdatedImageAndImageNotUploadedYet = false
  EventService.initEvent(held.event)
  eventStore.changed()
}

export function removeFromCachedList(groupId: Id, eventId: Id) {
  if (forget(groupId, eventId)) announce([groupId])
}

/** What the group's events ask of the user. */
export function getEventInfos(groupId: Id): EventInfos {
  const list = eventStore.events[groupId] ?? []
  return {
    userHasToVote: list.some(({ needsUsersVote }) => needsUsersVote),
    userHasToRSVP: list.some(({ needsUsersParticipationDecision }) => needsUsersParticipationDecision),
  }
}
