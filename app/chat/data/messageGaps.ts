import { shallowReactive, watch } from 'vue'
import type { Id } from '@/shell/records'
import { lastHeard } from './messageRules'
import * as messageStore from './messageStore'
import { MessagesWebsocketService } from './MessagesWebsocketService'

/**
 * Groups that we couldn't hear for a while, with the last message from before. What comes in since doesn't tell how far
 * we know the chat, so this stays the anchor until a load that began later has succeeded.
 */
const gaps = shallowReactive(new Map<Id, { anchor?: Id }>())

export function open(groupId: Id) {
  const known = gaps.get(groupId)
  gaps.set(groupId, { anchor: known ? known.anchor : lastHeard(messageStore.listOf(groupId))?.id })
}

/** A load that began while `gap` was open has succeeded. One that opened since stays, from the newest loaded one on. */
export function close(groupId: Id, gap: object | undefined, newest?: Id) {
  const current = gaps.get(groupId)
  if (current === gap) gaps.delete(groupId)
  else if (current && newest) current.anchor = newest
}

export const of = (groupId: Id) => gaps.get(groupId)
/** Everything that was written there is here, and will be: the user sees all of it. */
export const isHeard = (groupId: Id) => !gaps.has(groupId) && MessagesWebsocketService.isConnected()

/** For an open chat: whether the line was lost, or may have been, and what was written meanwhile is still to come. */
export function useCutOff(groupId: Id, isOpening: () => boolean) {
  let isCutOff = false
  watch(MessagesWebsocketService.isConnected, (isConnected) => (isCutOff ||= !isConnected))
  watch(
    () => isHeard(groupId),
    (isHeard) => (isCutOff = !isHeard && (isCutOff || !isOpening())),
    { flush: 'post' }, // after the messages that close the gap
  )
  return () => isCutOff
}
