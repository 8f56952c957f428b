import { shallowRef, watch, type Ref } from 'vue'
import { newestEntryText, toNewestEntry } from '@/group/data/newestEntry'
import { UserService } from '@/shell/session/UserService'
import type { CachedMessage } from '../data/CachedMessage'

/** More at once, as after a break, is nothing to listen to. */
const MOST = 3

/** The messages of others that have just come in at the end of a chat, for screen readers. */
export function heardMessages(list: Readonly<Ref<readonly CachedMessage[]>>) {
  const heard = shallowRef<{ id: string; entry: ReturnType<typeof toNewestEntry> }[]>([])
  watch(list, (now, before) => {
    const last = before.at(-1)
    const place = now.findLastIndex((message) => message === last || message.id === last?.id)
    if (place < 0) return
    const others = now
      .slice(place + 1)
      .filter((message) => message.userId !== UserService.getUserId() && newestEntryText(message))
    const added = others.slice(-MOST).map((message) => ({ id: message.id, entry: toNewestEntry(message, () => {}) }))
    if (added.length) heard.value = [...heard.value, ...added].slice(-MOST)
  })
  return heard
}
