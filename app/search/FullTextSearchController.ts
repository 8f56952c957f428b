import type { TextKey } from '@/shell/languages/texts'
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { MessagesCacheService } from '@/chat/data/MessagesCacheService'
import { EventCacheService } from '@/event/data/EventCacheService'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { appEvents } from '@/shell/events'
import type { Id } from '@/shell/records'
import { userServices } from '@/shell/subjects'
import { groupParts, isInUse, isSwitchedOff } from '@/tenant/inUse'
import { reportFailure } from '@/ui/modal/reportFailure'
import { findPeople, nobody } from '@/user/search/findPeople'
import { mayFindPeople } from '@/user/search/mayFindPeople'
import type { FoundUsers } from '@/user/search/UserSearchService'
import { foundRecords, type FoundRecords } from './data/foundRecords'
import { FullTextSearchService } from './data/FullTextSearchService'

/** What is typed and pressed within these milliseconds becomes one request. */
const GATHERS = 500
/** A list of this length was cut off. */
const MOST = 30

/** A search with its hits, for those who come back to it. */
export interface KeptSearch {
  text: string
  loaded?: FoundRecords
  people: FoundUsers
  type?: ContentType
  /** The hit that has led them away. */
  hitId: Id
}

/** The kinds of hits, in the order of their tabs. */
const labels = {
  messages: 'common.label.messages',
  articles: 'common.label.posts',
  'article-comments': 'channel.label.comments',
  documents: 'common.label.documents',
  events: 'common.label.events',
  forms: 'common.label.forms',
  campaigns: 'common.label.campaigns',
  surveys: 'common.label.surveys',
  users: 'app-admin-sidemenu.link.label.users',
} satisfies Record<keyof FoundRecords | 'users', TextKey>
export type ContentType = keyof typeof labels

function isEnabled(type: ContentType) {
  if (type === 'forms' || type === 'campaigns' || type === 'surveys') return isInUse(type)
  if (type === 'messages' || type === 'events') return !isSwitchedOff(...groupParts)
  if (type === 'articles' || type === 'article-comments') return isInUse('channels')
  return type !== 'users' || mayFindPeople()
}

/** Hits in a chat that the user has hidden need it for its name, and to open: it isn't always held. */
function loadGroupsOf({ messages, events }: FoundRecords) {
  const groupIds = [...messages.map(({ groupId }) => groupId), ...events.map(({ event }) => event.groupId)]
  for (const id of new Set(groupIds)) void GroupCacheService.getOrLoadGroupWrapper(id).catch(() => undefined) // logged there
}

/** Searches everything that people have written, and the people, for one text. */
export function useFullTextSearchController(initialText = '', kept?: KeptSearch) {
  const searchText = ref(kept?.text ?? initialText)
  const state = ref<'idle' | 'loading' | 'loaded' | 'failed'>(kept ? 'loaded' : 'idle')
  const loaded = shallowRef(kept?.loaded)
  /** The hits without what others have deleted since. */
  const found = computed(
    () =>
      loaded.value && {
        ...loaded.value,
        messages: loaded.value.messages.filter(({ id }) => !MessagesCacheService.isDeleted(id)),
        events: loaded.value.events.filter(({ event }) => !EventCacheService.isDeleted(event.id)),
      },
  )
  const people = shallowRef(kept?.people ?? nobody)
  const isFindingPeople = ref(false)
  const selectedContentType = ref(kept?.type)
  /** The text that is being searched, or was. Nothing after a failure, so that the same text can be searched again. */
  let searchStartedForText: string | undefined = kept?.text.trim() ?? ''
  let newest = 0

  const countOf = (type: ContentType) =>
    type === 'users' ? people.value.allUsersFromServer.length : (found.value?.[type].length ?? 0)
  const isCut = (type: ContentType) => (type === 'users' ? people.value.moreHitsAvailable : countOf(type) >= MOST)
  /** The tabs of kinds with hits; before a search all of them, so that people see what can be found. */
  const tabs = computed(() =>
    (Object.keys(labels) as ContentType[])
      .filter((type) => isEnabled(type) && (state.value === 'idle' || countOf(type)))
      .map((type) => {
        const count = state.value === 'idle' ? undefined : `${isCut(type) ? '>' : ''}${countOf(type)}`
        return { name: type, labelKey: labels[type], count }
      }),
  )

  const isFilled = () => tabs.value.some(({ name }) => name === selectedContentType.value)
  /** The open tab stays as long as it has hits, or can still get them: people come with an answer of their own. */
  function selectTab() {
    const isWaiting = selectedContentType.value === 'users' && isFindingPeople.value
    if (!isFilled() && !isWaiting) selectedContentType.value = tabs.value[0]?.name
  }

  function clear() {
    state.value = 'idle'
    loaded.value = undefined
    people.value = nobody
    isFindingPeople.value = false
    selectedContentType.value = undefined
  }

  /** Only the newest text fills the lists, however the answers come in. The same text isn't searched twice in a row. */
  async function fullTextSearch({ isForced = false } = {}) {
    const text = searchText.value.trim()
    if (text === searchStartedForText && !isForced) return
    searchStartedForText = text
    const mine = ++newest
    const isNewest = () => mine === newest
    if (!text) return clear()
    state.value = 'loading'
    isFindingPeople.value = mayFindPeople()
    await Promise.all([new Promise((resolve) => setTimeout(resolve, GATHERS)), userServices.started])
    if (isNewest())
      await Promise.all([findContent(text, isNewest), isFindingPeople.value && searchPeople(text, isNewest)])
  }

  async function findContent(text: string, isNewest: () => boolean) {
    try {
      const result = await FullTextSearchService.fullTextSearch(text)
      if (!isNewest()) return
      loaded.value = foundRecords(result)
      loadGroupsOf(loaded.value)
      if (isFindingPeople.value) people.value = nobody // those are of the text before
      state.value = 'loaded'
      selectTab()
    } catch (error) {
      if (!isNewest()) return
      reportFailure(error, 'FullTextSearchController: Error searching app')
      state.value = 'failed'
      searchStartedForText = undefined
    }
  }

  async function searchPeople(text: string, isNewest: () => boolean) {
    const hits = await findPeople(text)
    if (!isNewest()) return
    people.value = hits
    isFindingPeople.value = false
    if (state.value === 'loaded') selectTab()
  }

  const keep = (hitId: Id): KeptSearch => ({
    text: searchText.value,
    loaded: loaded.value,
    people: people.value,
    type: selectedContentType.value,
    hitId,
  })

  /** Drops people who have been deleted in their profile, which was opened from here. */
  function dropDeletedUsers() {
    const present = people.value.allUsersFromServer.filter(({ smallProfile }) => !smallProfile.deleted)
    people.value = { ...people.value, allUsersFromServer: present }
    selectTab()
  }

  const searchAgain = () => void fullTextSearch({ isForced: true })
  appEvents.use('form-questions-answered', searchAgain)
  appEvents.use('form:deleted', searchAgain)
  appEvents.use('update:article-deleted', searchAgain)
  appEvents.use('update:comment-changed', searchAgain)
  appEvents.use('update:document-changed', searchAgain)
  appEvents.use('update:document-updated', ({ fileAlreadyDeleted }) => fileAlreadyDeleted && searchAgain())
  appEvents.use('channel:clearcache', searchAgain)
  // The event is also sent for groups that were only not opened for long.
  appEvents.use('group:clearcache', ({ groupId }) => GroupCacheService.existsCachedGroup(groupId) || searchAgain())
  watch(
    () => found.value?.events.length,
    () => state.value === 'loaded' && selectTab(),
  )
  if (initialText) void fullTextSearch()

  return reactive({
    searchText,
    state,
    found,
    people,
    tabs,
    selectedContentType,
    isCut,
    isLoading: computed(() => state.value === 'loading' || !isFilled()),
    noResultsAtAll: computed(() => state.value === 'loaded' && !isFindingPeople.value && !tabs.value.length),
    fullTextSearch,
    keep,
    cameFrom: kept?.hitId,
    dropDeletedUsers,
  })
}
