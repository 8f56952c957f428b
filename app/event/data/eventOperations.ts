/**
 * What users do with events. Each resolves when the server has it and the lists show it, and fails with the server's
 * answer, which the caller tells.
 */
import { ZvFileCacheService } from '@/document/data/ZvFileCacheService'
import { pictureOf, type DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import { UploadService } from '@/document/upload/UploadService'
import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Id } from '@/shell/records'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { sameSession } from '@/shell/session/sameSession'
import { ImageUrlService } from '@/tenant/ImageUrlService'
import { createRealDate } from '@/ui/date-choice/serverDates'
import type { EditedEvent, Event, GroupRecord, StoredEvent, UserParticipation } from './Event'
import * as eventChanges from './eventChanges'
import * as eventLoading from './eventLoading'
import { EventDataService, type Notice, type Vote } from './EventDataService'
import * as eventStore from './eventStore'

/**
 * Asks for the badges, since most changes write a line into the chat of the group. Only when that is open, the server
 * tells of it.
 */
const lineWritten = () => appEvents.send('refresh-badges')

/** Takes over the server's answer to a change that has just left. */
async function take(request: Promise<Event>, imagePending = false) {
  const asked = eventStore.order.ask()
  const record = await sameSession(request)
  record.newEventOrUpdatedImageAndImageNotUploadedYet = imagePending
  const { groupId, id } = record
  // Somebody else can have changed it since, or before: only another look tells.
  if (!eventStore.order.isNews(id, asked)) await eventLoading.load(groupId, id).catch(() => undefined)
  const wrapper = eventChanges.mergeOne(record, asked, true)
  lineWritten()
  if (wrapper) return wrapper
  throw new Error(`EventCacheService: The event ${record.id} was deleted meanwhile`)
}

/** Events of which an answer was lost: what the server refuses then can be what it has done already. */
const uncertain = new Set<Id>()

/**
 * Takes over a change of which members hear. They would do so twice if it was sent again: so the event itself tells whether
 * one without an answer has been made.
 */
function takeTold({ id: groupId }: GroupRecord, eventId: Id, request: Promise<Event>, isMade: (now: Event) => boolean) {
  const findIfLost = async (error: unknown) => {
    if (ServerErrorService.unanswered(error)) uncertain.add(eventId)
    const now = uncertain.has(eventId) && (await EventDataService.load(groupId, eventId).catch(() => undefined))
    if (!now || !isMade(now)) throw error
    return now
  }
  return take(request.catch(findIfLost))
}

/** Whether a poll was closed with this date. */
const isClosedWith = (dateId: Id) => (now: Event) => {
  const chosen = now.possibleEventDates.find(({ id }) => id === dateId)
  return now.state === 'FINALIZED' && (!chosen || +createRealDate(chosen.date) === +createRealDate(now.selectedDate))
}

/** With `imagePending` the event's picture follows, and the old one isn't shown any more. */
export const createEvent = async (event: EditedEvent, { id }: GroupRecord, imagePending = false) =>
  (await take(EventDataService.createEvent(event, id), imagePending)).event

export const updateEvent = async (event: StoredEvent, { id }: GroupRecord, imagePending = false, notice?: Notice) =>
  (await take(EventDataService.updateEvent(event, id, notice), imagePending)).event

/**
 * Sends the picture that a save has announced with `imagePending`. False when it couldn't be sent, of which the user has
 * read: the event shows its old one again.
 */
export async function uploadImage({ id: groupId }: GroupRecord, eventId: Id, image: DocumentForUploadResult) {
  try {
    await UploadService.uploadImage(ImageUrlService.eventPreviewUpload(groupId, eventId), pictureOf(image), image)
    await ZvFileCacheService.clearEventCache(groupId, eventId).catch(() => undefined) // the new one is found anyway
    return true
  } catch (error) {
    zvRemoteLogger.error(`EventCacheService: Error uploading the picture of event ${eventId}`, error)
    return false
  } finally {
    eventChanges.imageSettled(groupId, eventId)
  }
}

export async function removeEvent({ id }: GroupRecord, event: StoredEvent, notice?: Notice) {
  try {
    await sameSession(EventDataService.moveToTrash(id, event.id, notice))
  } catch (error) {
    const { notFound, unanswered } = ServerErrorService
    const isGone = () => EventDataService.load(id, event.id).then(() => false, notFound)
    // Somebody else was faster, or only the answer was lost. Whoever has lost the group finds nothing either.
    if (!notFound(error) && !(unanswered(error) && (await isGone()))) throw error
    await EventDataService.loadEvents(id)
  }
  eventChanges.removeFromCachedList(id, event.id)
  lineWritten()
  if (event.documentGalleryIds?.length) appEvents.send('update:document-changed', undefined) // they go with it
}

export const publishEvent = (event: StoredEvent, group: GroupRecord, notice?: Notice) =>
  takeTold(group, event.id, EventDataService.publishEvent(event.id, group.id, notice), (now) => now.published)
export const cancelEvent = (event: StoredEvent, group: GroupRecord, notice?: Notice) =>
  takeTold(group, event.id, EventDataService.cancelEvent(event.id, group.id, notice), (now) => now.canceled)
export const vote = (group: GroupRecord, eventId: Id, dateVotes: Vote[], locationVotes: Vote[]) =>
  take(EventDataService.vote(group.id, eventId, dateVotes, locationVotes))

export function finalize(group: GroupRecord, eventId: Id, dateId: Id, locationId?: Id, notice?: Notice) {
  const request = EventDataService.finalize(group.id, eventId, dateId, locationId, notice)
  return takeTold(group, eventId, request, isClosedWith(dateId))
}

export const saveUserParticipation = (group: GroupRecord, eventId: Id, answer: Omit<UserParticipation, 'userId'>) =>
  take(EventDataService.saveUserParticipation(group.id, eventId, answer))
