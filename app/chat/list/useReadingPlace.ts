import { shallowRef, watch, type ShallowRef } from 'vue'
import { BadgeCacheService } from '@/notification/badge/BadgeCacheService'
import { appEvents } from '@/shell/events'
import type { Id, Ms } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { useResumeWhileShown } from '@/shell/update/refreshWhileShown'
import { ModalPresenterService } from '@/ui/modal/ModalPresenterService'
import type { CachedMessage } from '../data/CachedMessage'
import { messageLoading } from '../data/messageLoading'
import { messageMarker } from '../data/messageMarker'
import { firstAfter, newestOf } from '../data/messageRules'
import { messageStore } from '../data/messageStore'
import { readingPlaces } from '../data/readingPlaces'

interface Chat {
  list: Readonly<ShallowRef<readonly CachedMessage[]>>
  /** The messages that can be read to their end now. */
  inSight: () => readonly CachedMessage[]
  isUnwatched: () => boolean
}

/** Follows how far somebody reads in a chat, which opens there the next time. */
export function useReadingPlace(groupId: Id, { list, inSight, isUnwatched }: Chat) {
  let readUntil: Ms | undefined
  /** What is in sight lies behind messages that were passed over: it counts once the reader has been at the first of them. */
  let isAhead = true
  const hasPassed = shallowRef(false)
  let isReturning = false

  const next = () => firstAfter(list.value, readUntil!, UserService.getUserId())
  /** Of very many new messages only the newest are here: those that follow on what was read have gone. */
  const isCut = () =>
    readUntil! < (list.value[0]?.creationDate ?? 0) && Boolean(messageStore.entry(groupId)?.moreOldMessagesAvailable)

  function look() {
    const newest = newestOf(list.value)
    if (!newest || isReturning || messageStore.activeId() !== groupId || messageLoading.isLoading(groupId)) return
    const place = readingPlaces.of(groupId)
    const firstNew = place ? Date.parse(place.createdAt) : messageMarker.firstNewOf(groupId)?.creationDate
    readUntil ??= (firstNew ?? newest.creationDate + 1) - 1
    if (isUnwatched()) return void (isAhead = true)
    const dates = inSight().map(({ creationDate }) => creationDate)
    const isPassed = isAhead && (isCut() || Math.min(...dates) > (next()?.creationDate ?? Infinity))
    hasPassed.value = isPassed && dates.length > 0 // else a long message fills the screen, which can be the next one
    if (isPassed) return isCut() ? undefined : keep()
    isAhead = false
    readUntil = Math.max(readUntil, ...dates)
    keep()
  }

  const keep = () => messageMarker.stopAt(groupId, next())

  watch(ModalPresenterService.isModalDialogOpen, look, { flush: 'post' })
  useResumeWhileShown(`reading/${groupId}`, async () => {
    isReturning = isAhead = true
    appEvents.send('refresh-badges') // what came meanwhile can have been read elsewhere
    await BadgeCacheService.getLoadingBadgePromise().catch(() => undefined)
    isReturning = false
    readUntil = undefined
    look()
  })

  return {
    look,
    /** The place where the reader has stopped lies above what is in sight. */
    hasPassed,
    /** It lies further down, behind messages that were read. */
    isBelow: (seen: readonly CachedMessage[]) =>
      readUntil !== undefined && Boolean(next()) && seen.every(({ creationDate }) => creationDate < readUntil!),
    /** The chat goes to another place by itself. */
    jump: () => void (isAhead = true),
    /** Messages are new that stand before what was read. */
    goBack(message: CachedMessage | undefined) {
      if (!message || readUntil === undefined || message.creationDate > readUntil) return
      readUntil = message.creationDate - 1
      isAhead = true
    },
    /** The reader doesn't want what lies in between. */
    finish() {
      const newest = newestOf(list.value)
      if (newest) readUntil = newest.creationDate
      isAhead = false
    },
  }
}
