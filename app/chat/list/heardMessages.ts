import { computed, shallowRef, watch, type Ref } from 'vue'
import { newestEntryText } from '@/group/data/newestEntry'
import { UserService } from '@/shell/session/UserService'
import { UserCacheService } from '@/user/data/UserCacheService'
import type { CachedMessage } from '../data/CachedMessage'
import { MessagesCacheService } from '../data/MessagesCacheService'

/** More messages at once, as after a break, are nothing to listen to. */
const MOST = 3

/** Screen readers say a line once, so the name has to be there already. */
async function toLine(message: CachedMessage) {
  const user = await UserCacheService.getUser(message.userId).catch(() => undefined)
  const author = typeof user === 'object' ? `${user.smallProfile.userDisplayName}: ` : ''
  return { id: message.id, text: author + newestEntryText(message) }
}

/** The messages of others that have just come in at the end of a chat, for screen readers. `isAtEnd`: the list reaches to it. */
export function heardMessages(list: Readonly<Ref<readonly CachedMessage[]>>, isAtEnd: () => boolean) {
  const heard = shallowRef<{ id: string; text: string }[]>([])
  watch(list, async (now, before) => {
    const last = before.at(-1)
    const place = now.findLastIndex((message) => message === last || message.id === last?.id)
    if (place < 0 || !isAtEnd()) return
    const others = now
      .slice(place + 1)
      .filter((message) => message.userId !== UserService.getUserId() && newestEntryText(message))
    const added = await Promise.all(others.slice(-MOST).map(toLine))
    if (added.length) heard.value = [...heard.value, ...added].slice(-MOST)
  })
  return computed(() => heard.value.filter(({ id }) => !MessagesCacheService.isDeleted(id)))
}
