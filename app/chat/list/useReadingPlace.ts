import { nextTick, shallowRef, watch } from 'vue'
import { BadgeCacheService } from '@/notification/badge/BadgeCacheService'
import { appEvents } from '@/shell/events'
import type { Id } from '@/shell/records'
import { useResumeWhileShown } from '@/shell/update/refreshWhileShown'
import { ModalPresenterService } from '@/ui/modal/ModalPresenterService'
import type { CachedMessage } from '../data/CachedMessage'
import * as messageLoading from '../data/messageLoading'
import * as messageMarker from '../data/messageMarker'
import * as messageStore from '../data/messageStore'

interface Chat {
  /** The messages that can be read to their end now. */
  inSight: () => readonly CachedMessage[]
  isUnwatched: () => boolean
  /** The chat goes to another message in a moment: one that is sought, or the first of those that are still to come. */
  leadsOn: () => boolean
}

/** Follows how far somebody reads in a chat, which opens there the next time. */
export function useReadingPlace(groupId: Id, { inSight, isUnwatched, leadsOn }: Chat) {
  const hasPassed = shallowRef(false)
  let isReturning = false
  const jump = () => messageMarker.jump(groupId)

  function look() {
    if (isReturning || messageStore.activeId() !== groupId || !messageStore.listOf(groupId).length) return
    if (isUnwatched()) return jump()
    const seen = inSight()
    const isPassed = messageMarker.passes(groupId, seen)
    if (messageLoading.isLoading(groupId)) return // by the end its reader can be far below the first new message
    hasPassed.value = isPassed && seen.length > 0 // else a long message fills the screen, which can be the next one
    messageMarker.readOn(groupId, isPassed || leadsOn() ? [] : seen, leadsOn())
  }

  watch(ModalPresenterService.isModalDialogOpen, look, { flush: 'post' })
  useResumeWhileShown(`reading/${groupId}`, async () => {
    isReturning = true
    jump()
    appEvents.send('refresh-badges') // what came meanwhile can have been read elsewhere
    await BadgeCacheService.getLoadingBadgePromise().catch(() => undefined)
    await nextTick() // the mark moves first
    isReturning = false
    look()
  })

  return {
    look,
    jump,
    /** The place where the reader has stopped lies above what is in sight. */
    hasPassed,
    /** Whoever has gone past it, as with an answer, and comes back to the app stays there. */
    returnsBelow: () => isReturning && hasPassed.value,
  }
}
