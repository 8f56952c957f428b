import { computed, nextTick, reactive, ref, shallowRef } from 'vue'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Id } from '@/shell/records'
import type { CachedMessage } from '../data/CachedMessage'
import * as deletedMessages from '../data/deletedMessages'
import { MessagesCacheService } from '../data/MessagesCacheService'
import { firstOfDays } from '../data/messageRules'
import { live } from '../data/messageStore'
import { rowsOf } from '../list/rows'

/** So many messages on either side at first, and with each further page. */
const FIRST = 10
const MORE = 5

/** One message of a chat among its neighbours, which can be read on in both directions. */
export function useShowMessagesController(groupId: Id, messageId: Id) {
  const markedId = ref(messageId)
  const messages = shallowRef<CachedMessage[]>([])
  const state = ref<'loading' | 'loaded' | 'failed' | 'gone'>('loading')
  /** The marked message stands alone, with its author's name. */
  const rows = computed(() => {
    const list = messages.value.filter(({ id }) => !MessagesCacheService.isDeleted(id)).map(live)
    const place = list.findIndex(({ id }) => id === markedId.value)
    const parts = place < 0 ? [list] : [list.slice(0, place), [list[place]!], list.slice(place + 1)]
    return parts.flatMap(rowsOf)
  })

  /** Puts the messages on the page. Days begin elsewhere when older messages come. */
  function show(list: CachedMessage[]) {
    firstOfDays(list).forEach((newDay, index) => (live(list[index]!).newDay = newDay || undefined))
    messages.value = list
  }

  /** Goes on from one end. A page can hold nothing but hidden messages: then the next one is asked for. */
  function createEnd(
    call: 'listOld' | 'listNext',
    lastOf: (ids: Id[]) => Id | undefined,
    add: (page: CachedMessage[]) => CachedMessage[],
  ) {
    const end = reactive({ from: messageId, hasMore: false, isLoading: false, loadMore })
    async function loadMore() {
      if (end.isLoading) return
      end.isLoading = true
      try {
        let added: CachedMessage[] = []
        while (end.hasMore && !added.length) {
          const page = await MessagesCacheService.loadPage(call, groupId, end.from, MORE)
          const from = lastOf(page.ids) ?? end.from
          end.hasMore = page.ids.length >= MORE && from !== end.from
          end.from = from
          added = page.messages.filter(({ id }) => messages.value.every((shown) => shown.id !== id))
        }
        show(add(added))
        await nextTick()
      } catch {
        // The user has been told, and the button stays for another try.
      } finally {
        end.isLoading = false
      }
    }
    return end
  }
  const older = createEnd(
    'listOld',
    (ids) => ids[0],
    (page) => [...page, ...messages.value],
  )
  const newer = createEnd(
    'listNext',
    (ids) => ids.at(-1),
    (page) => [...messages.value, ...page],
  )

  /** Begins anew around a message, as around one that is quoted here. */
  async function load(id = markedId.value) {
    markedId.value = id
    state.value = 'loading'
    try {
      const page = await MessagesCacheService.loadPage('listSurround', groupId, id, FIRST)
      const place = page.ids.indexOf(id)
      older.from = page.ids[0] ?? id
      newer.from = page.ids.at(-1) ?? id
      // The message can be deleted by now: then nobody knows on which side there are more.
      older.hasMore = place < 0 ? page.ids.length > 0 : place >= FIRST
      newer.hasMore = place < 0 ? page.ids.length > 0 : page.ids.length - place >= FIRST
      show(page.messages)
      state.value = 'loaded'
    } catch (error) {
      const isGone = ServerErrorService.notFound(error)
      state.value = isGone ? 'gone' : 'failed' // logged there
      // The whole group can be lost to the user: this device forgets it then.
      if (isGone) await GroupCacheService.getOrLoadGroupWrapper(groupId, true).catch(() => undefined)
    }
  }
  void load()
  appEvents.use('update:deleted-message-entry', () => messages.value.forEach(deletedMessages.emptyQuoteOf))

  return {
    markedId,
    rows,
    state,
    older,
    newer,
    load,
    lookForDeleted: () => deletedMessages.look(groupId, messages.value),
  }
}
