/** The lasting steps of editing an event. Each asks where others will notice, and tells the user how it went. */
import type { DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import { popupTexts } from '@/shell/languages/popupTexts'
import { t, type TextKey, type PopupUnder } from '@/shell/languages/texts'
import { isSameDay } from '@/ui/date-choice/serverDates'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { saveMerged, type Merging } from '@/ui/modal/saveMerged'
import { withProgress, withSpinner } from '@/ui/modal/withSpinner'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import {
  isPoll,
  type EditedEvent,
  type Event,
  type EventWrapper,
  type GroupRecord,
  type StoredEvent,
} from '../data/Event'
import { EventCacheService } from '../data/EventCacheService'
import { EventService } from '../data/EventService'
import { findMovedDates } from '../vote/pollNews'
import { askAndNotify, type MemberNotice } from './askAndNotify'
import { confirmPast } from './confirmPast'
import { attempt, sendEvent, sendPublication, type SaveOutcome } from './sendEvent'

const ask = (
  question: PopupUnder<'events.popup'>,
  okKey: TextKey,
  notice?: MemberNotice,
  body = t(`events.popup.body.${question}`),
) => askAndNotify(t(`events.popup.title.${question}`), body, t(okKey), notice)

/** Whether people have answered for another day than the one that is saved now. */
function isMoved({ id }: GroupRecord, event: EditedEvent) {
  const before = event.id && EventCacheService.getEventWrapper(id, event.id)?.event
  if (!before) return false
  const { selectedDate, possibleEventDates = [] } = event
  if (isPoll(event)) return findMovedDates(before, { possibleEventDates }).length > 0
  return Boolean(selectedDate && before.selectedDate && !isSameDay(before.selectedDate, selectedDate))
}

/** A draft can have waited until its date has passed, or the deadline of a poll: nobody could vote then. */
async function askPublish(event: EditedEvent, notice: MemberNotice) {
  if (!(await confirmPast(event))) return undefined
  const kind = isPoll(event) ? 'poll' : 'scheduled'
  if (kind === 'scheduled' || !EventService.isVoteOver(event))
    return ask(`publish_event_${kind}`, 'events.button.confirm_publishing_event', notice)
  await ZvPopupService.alert(t('events.vote.popup.title.time_is_over'), t('events.popup.body.vote_over'))
  return undefined
}

const succeeded = (what: 'save' | 'publish') => NotificationFactory.success(t(`common.notification.${what}_success`))

type Save = (
  group: GroupRecord,
  event: EditedEvent,
  image: DocumentForUploadResult | undefined,
  written: MemberNotice,
  merging: Partial<Merging<EditedEvent>>,
) => Promise<SaveOutcome>

/** Saves an event once the user has agreed, and said what its members hear. Nobody is asked about what nobody sees. */
async function saveAfterAsking(
  event: EditedEvent,
  merging: Partial<Merging<EditedEvent>>,
  askFirst: (merged: EditedEvent) => ReturnType<typeof ask> | undefined,
  send: (merged: EditedEvent, notice?: MemberNotice) => Promise<SaveOutcome>,
) {
  let notice: MemberNotice | undefined
  const outcome = await saveMerged<EditedEvent, SaveOutcome>({
    ...merging,
    edited: event,
    isReplacing: false, // `watchOthers` asks
    confirm: (merged) => askFirst(merged)?.then((answer) => Boolean((notice = answer))),
    send: (merged) => send(merged, notice),
  })
  return outcome ?? {}
}

/** Somebody else can have published a draft meanwhile. */
export const save: Save = (group, event, image, written, merging) =>
  saveAfterAsking(
    event,
    merging,
    (merged) => {
      if (!merged.published) return undefined
      const question = `update_published_event_${isPoll(event) ? 'voting' : 'scheduled'}` as const
      const body = isMoved(group, merged) ? t('events.popup.body.other_day') : undefined
      return ask(question, 'common.button.yes_save_changes', written, body)
    },
    async (merged, notice) => {
      const progress = t('common.notification.save_progress')
      const outcome = await withSpinner(() => sendEvent(group, merged, image, notice), progress)
      if (outcome.isDone) succeeded('save')
      if (notice && outcome.event) written.message = '' // it is sent, also when the picture isn't
      return outcome
    },
  )

export async function publish(
  group: GroupRecord,
  event: Event,
  written: MemberNotice,
): Promise<EventWrapper | undefined> {
  const notice = await askPublish(event, written)
  if (!notice) return undefined
  return withProgress('publish', () => sendPublication(group, event, notice))
}

export const saveAndPublish: Save = (group, event, image, written, merging) =>
  saveAfterAsking(
    event,
    merging,
    (merged) => askPublish(merged, written),
    async (merged, notice) => {
      const progress = t('common.notification.publish_progress')
      const outcome = await withSpinner(() => sendAndPublish(group, merged, image, notice!), progress)
      if (outcome.isDone) succeeded('publish')
      return outcome
    },
  )

/** When only the publication fails, the event stays saved: the next try must not make a second one. */
async function sendAndPublish(
  group: GroupRecord,
  event: EditedEvent,
  image: DocumentForUploadResult | undefined,
  notice: MemberNotice,
): Promise<SaveOutcome> {
  const saved = await sendEvent(group, event, image)
  if (!saved.isDone) return saved
  const published = await sendPublication(group, saved.event!, notice)
  return { event: published?.event ?? saved.event, isDone: Boolean(published) }
}

export async function cancelEvent(
  group: GroupRecord,
  event: StoredEvent,
  written: MemberNotice,
): Promise<EventWrapper | undefined> {
  if (!event.published) return undefined
  const kind = isPoll(event) ? 'voting' : 'scheduled'
  const notice = await askAndNotify(
    ...popupTexts('events.popup', `cancel_published_event_${kind}`),
    t(`events.button.cancel_${kind}`),
    written,
    { cancelText: t(`events.button.keep_${kind}`) },
  )
  if (!notice) return undefined
  const canceled = await withSpinner(() =>
    attempt('cancel', group, () => EventCacheService.cancelEvent(event, group, notice), event.id),
  )
  if (canceled) NotificationFactory.success()
  return canceled
}

export async function deleteEvent(
  group: GroupRecord,
  event: StoredEvent,
  written: MemberNotice,
): Promise<'deleted' | undefined> {
  const question = `delete_event_${isPoll(event) ? 'poll' : 'scheduled'}` as const
  // Nobody needs to hear of the deletion of an event that they have never seen, or that was called off already.
  const isSeen = event.published && !event.canceled
  const notice = await askAndNotify(
    ...popupTexts('events.popup', question),
    t('common.button.yes_delete'),
    isSeen ? written : undefined,
    { isNegative: true },
  )
  if (!notice) return undefined
  const remove = () => EventCacheService.removeEvent(group, event, notice).then(() => 'deleted' as const)
  return withProgress('delete', () => attempt('delete', group, remove, event.id))
}
