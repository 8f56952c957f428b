import { nextTick, shallowRef, watch, type ShallowRef } from 'vue'
import { BadgeCacheService } from '@/notification/badge/BadgeCacheService'
import { appEvents } from '@/shell/events'
import type { Id, Ms } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { useResumeWhileShown } from '@/shell/update/refreshWhileShown'
import { ModalPresenterService } from '@/ui/modal/ModalPresenterService'
import type { CachedMessage } from '../data/CachedMessage'
import * as messageLoading from '../data/messageLoading'
import * as messageMarker from '../data/messageMarker'
import { firstAfter, newestOf } from '../data/messageRules'
import * as messageStore from '../data/messageStore'
import { readingPlaces } from '../data/readingPlaces'

interface Chat {
  list: Readonly<ShallowRef<readonly CachedMessage[]>>
  /** The messages that can be read to their end now. */
  inSight: () => readonly CachedMessage[]
  isUnwatched: () => boolean
  /** The chat goes to another message in a moment: one that is sought, or the first of those that are still to come. */
  leadsOn: () => boolean
}

/** Follows how far somebody reads in a chat, which opens there the next time. */
export function useReadingPlace(groupId: Id, { list, inSight, isUnwatched, leadsOn }: Chat) {
  let readUntil: Ms | undefined
  /** What is in sight lies behind messages that were passed over: it counts once the reader has been at the first of them. */
  let isAhead = true
  const hasPassed = shallowRef(false)
  let isReturning = false
  let isKept = false

  /** All that is here, also what doesn't join on to the messages on screen. */
  const all = () => messageStore.listOf(groupId)
  const next = () => firstAfter(all(), readUntil!, UserService.getUserId())
  /** What follows on the messages that were read isn't here, as when somebody looks at an old one, or of very many at the newest. */
  function isCut() {
    const { skipped, moreOldMessagesAvailable } = messageStore.entry(groupId)!
    const follows = all().find(({ creationDate }) => creationDate > readUntil!)
    if (skipped && readUntil! < skipped.to && (follows?.creationDate ?? Infinity) >= skipped.to) return true
    return moreOldMessagesAvailable && follows === all()[0]
  }

  function look() {
    const newest = newestOf(list.value)
    const [isLoading, before] = [messageLoading.isLoading(groupId), readUntil]
    if (!newest || isReturning || messageStore.activeId() !== groupId || (isLoading && isUnwatched())) return
    const place = readingPlaces.of(groupId)
    if (isKept && !place) readUntil = undefined // all was read elsewhere
    const firstNew = place ? Date.parse(place.createdAt) : messageMarker.beginOf(groupId)
    readUntil ??= Math.min(firstNew, newest.creationDate + 1) - 1
    if (isUnwatched()) return void (isAhead = true)
    const dates = inSight().map(({ creationDate }) => creationDate)
    const isPassed = isAhead && Math.min(...dates) > (isCut() ? readUntil : (next()?.creationDate ?? Infinity))
    isAhead = isPassed
    if (isLoading) return void (readUntil = before) // by the end its reader can be far below the first new message
    hasPassed.value = isPassed && dates.length > 0 // else a long message fills the screen, which can be the next one
    if (!isPassed && !leadsOn()) readUntil = Math.max(readUntil, ...dates)
    keep()
  }

  function keep() {
    if (!isCut()) messageMarker.stopAt(groupId, next())
    // What comes while the chat opens belongs to what was new before.
    if (!leadsOn()) messageMarker.knowAll(groupId)
    isKept = Boolean(readingPlaces.of(groupId))
  }

  watch(ModalPresenterService.isModalDialogOpen, look, { flush: 'post' })
  useResumeWhileShown(`reading/${groupId}`, async () => {
    isReturning = isAhead = true
    appEvents.send('refresh-badges') // what came meanwhile can have been read elsewhere
    await BadgeCacheService.getLoadingBadgePromise().catch(() => undefined)
    await nextTick() // the mark moves first
    isReturning = false
    readUntil = undefined
    look()
  })

  return {
    look,
    /** The place where the reader has stopped lies above what is in sight. */
    hasPassed,
    /** Whoever has gone past it, as with an answer, and comes back to the app stays there. */
    returnsBelow: () => isReturning && hasPassed.value,
    /** It lies further down, behind messages that were read. */
    isBelow: (seen: readonly CachedMessage[]) =>
      readUntil !== undefined &&
      (isCut() || Boolean(next())) &&
      seen.every(({ creationDate }) => creationDate < readUntil!),
    /** The chat goes to another place by itself. */
    jump: () => void (isAhead = true),
    /** Messages are new that stand before what was read. */
    goBack(message: CachedMessage | undefined) {
      if (!message || message.creationDate > (readUntil ?? Infinity)) return
      if (readUntil !== undefined) readUntil = message.creationDate - 1
      isAhead = true
    },
    /** The reader doesn't want what lies in between. */
    finish() {
      const newest = newestOf(all())
      if (newest) readUntil = newest.creationDate
      isAhead = false
    },
  }
}
