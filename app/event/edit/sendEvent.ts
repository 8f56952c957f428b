import { is } from 'quasar'
import type { DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import { tellIfImpossible } from '@/ui/modal/tellIfImpossible'
import type { EditedEvent, Event, GroupRecord, StoredEvent } from '../data/Event'
import { EventCacheService } from '../data/EventCacheService'
import { mayMakeEvents } from '../data/mayMakeEvents'
import type { Notice } from '../data/EventDataService'
import { savedFields } from './editedEvent'

/** How far a save has come. */
export interface SaveOutcome {
  /** The event as the server has it now; nothing when it wasn't saved. */
  event?: Event
  /** The picture is missing still. */
  imageFailed?: boolean
  /** All that was asked for has happened. */
  isDone?: boolean
}

const isStored = (event: EditedEvent): event is StoredEvent => Boolean(event.id)

/**
 * Whether a refused change can still succeed: not without the right to make events, and not after somebody has called the
 * event off, or when it is over.
 */
async function isStillPossible(group: GroupRecord, changedId?: Id) {
  const now = await GroupCacheService.getOrLoadGroupWrapper(group.id, true)
  if (!now || !mayMakeEvents(now)) return false
  if (!changedId) return true
  const event = await EventCacheService.load(group, changedId)
  return Boolean(event && !event.canceled && !event.archived)
}

const IMPOSSIBLE = 'events.notification.body.not_possible_anymore'

/** Does one step on the server. Gives nothing when it fails, which the user is told. */
export async function attempt<Result>(
  step: 'save' | 'publish' | 'cancel' | 'delete',
  group: GroupRecord,
  request: () => Promise<Result>,
  changedId?: Id,
): Promise<Result | undefined> {
  try {
    return await request()
  } catch (error) {
    if (await tellIfImpossible(error, () => isStillPossible(group, changedId), IMPOSSIBLE)) return undefined
    reportFailure(error, `ZvEditEventService: Error at the step "${step}"`, {
      tell: [`events.notification.body.${step}_event_error`, `events.notification.title.${step}_event_error`],
    })
    return undefined
  }
}

/** Looks whether an event has reached the server, though its answer hasn't come back. A new one is among the drafts. */
export async function findSent(group: GroupRecord, sent: EditedEvent) {
  const isSame = (event: Event) => is.deepEqual(savedFields(event), savedFields(sent))
  if (sent.id) {
    const now = await EventCacheService.load(group, sent.id)
    return now && isSame(now) ? now : undefined
  }
  await EventCacheService.getEvents({ group })
  const drafts = EventCacheService.getAllUpcomingAndCanceledEventWrappers()
    .map(({ event }) => event)
    .filter(({ groupId, state, published }) => groupId === group.id && state === sent.state && !published)
  return drafts.find(isSame)
}

/** Saves the record, then its picture. */
export async function sendEvent(
  group: GroupRecord,
  event: EditedEvent,
  image?: DocumentForUploadResult,
  notice?: Notice,
): Promise<SaveOutcome> {
  const { createEvent, updateEvent, uploadImage } = EventCacheService
  const send = () =>
    isStored(event) ? updateEvent(event, group, Boolean(image), notice) : createEvent(event, group, Boolean(image))
  const findIfLost = async (error: unknown) => {
    const found = ServerErrorService.unanswered(error) && (await findSent(group, event).catch(() => undefined))
    if (!found) throw error
    return found
  }
  const saved = await attempt('save', group, () => send().catch(findIfLost), event.id)
  if (!saved) return {}
  const imageFailed = Boolean(image) && !(await uploadImage(group, saved.id, image!))
  if (imageFailed) NotificationFactory.warning(t('events.notification.message.saved_without_image'))
  return { event: saved, imageFailed, isDone: !imageFailed }
}

export const sendPublication = (group: GroupRecord, event: StoredEvent, notice: Notice) =>
  attempt('publish', group, () => EventCacheService.publishEvent(event, group, notice), event.id)
