import { computed, nextTick, ref, shallowRef } from 'vue'
import { t } from '@/shell/languages/texts'
import { closeSoftKeyboard, softKeyboard } from '@/ui/keyboard/softKeyboard'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { UserSearchFilter, UserWrapper } from '../data/User'
import { UserCacheService } from '../data/UserCacheService'
import { nobody } from './findPeople'
import { recordOf } from './matchUsers'
import { filterOf, newSearchChoices } from './searchChoices'
import { UserSearchService, type FoundUsers } from './UserSearchService'

const only = (users: UserWrapper[]): FoundUsers => ({ ...nobody, allUsersFromServer: users, fullCount: users.length })

interface Options {
  /** Leaves out people whose accounts are closed. */
  enabledOnly?: boolean
  /** Certain people, in place of everybody or of the form's hits, for as long as it gives a promise. */
  instead?(): Promise<UserWrapper[]> | undefined
  /** The hits of the form have come: they may be out of sight. */
  showResults(): void
}

/** A list of people that begins with everybody: `text` narrows it while it is typed, the advanced search by its form. */
export function usePeopleSearch({ enabledOnly = false, instead, showResults }: Options) {
  const text = ref('')
  const isAdvanced = ref(false)
  const choices = newSearchChoices()
  const found = shallowRef(nobody)
  /** Another number for the hits of each search: as the key of a list it lets that begin anew. */
  const searchNumber = ref(0)
  /** What the form has asked for when it brought the list. */
  const searched = shallowRef<UserSearchFilter>({})
  const isSearching = ref(false)
  const error = ref<string>()
  let newest = 0
  /** The search that the list belongs to: `refresh` brings news to it. */
  let asked = 0
  /** There are more people than the list of all of them can hold. */
  let isPartOfAll = false

  /** Only the newest search fills the list, however the answers come in. */
  async function run(search: (isNewest: () => boolean) => Promise<unknown>, isRefresh = false) {
    const mine = ++newest
    if (!isRefresh) asked = mine
    const isNewest = () => mine === newest
    isSearching.value = true
    error.value = undefined
    try {
      await search(isNewest)
    } catch (failure) {
      reportFailure(failure, 'PeopleSearch: Error loading users')
      // Nobody has asked for what comes by itself: the list that is there stays as good as it was.
      if (isNewest() && !(isRefresh && found.value.allUsersFromServer.length))
        error.value = t('common.label.loading_error')
    } finally {
      if (isNewest()) isSearching.value = false
    }
  }

  function fill(result: FoundUsers) {
    found.value = result
    searchNumber.value = asked
  }

  /** Takes a list over; a running search doesn't replace it any more. */
  function show(result: FoundUsers) {
    asked = ++newest
    isSearching.value = false
    fill(result)
    searched.value = {}
  }

  /**
   * The server's hits. When there are too many for an answer, those join whom the app knows from the user's own groups; else
   * whoever is missing has changed, or gone, since the app got to know them.
   */
  function merge(result: FoundUsers, filter: UserSearchFilter = {}) {
    const held = result.moreHitsAvailable ? UserSearchService.advancedSearchInOwnGroups(filter) : []
    const users = UserSearchService.mergeSearchResult(held, result.allUsersFromServer)
    fill({
      ...result,
      allUsersFromServer: enabledOnly ? users.filter((user) => recordOf(user).enabled) : users,
    })
    searched.value = filter
  }

  /** Also closed accounts are asked for: only the whole list is stored, in which names are looked for. */
  const loadAll = (isRefresh = false) =>
    run(async (isNewest) => {
      const people = await instead?.()
      if (people) return isNewest() && fill(only(people))
      const showStored = (stored: FoundUsers) => isNewest() && merge(stored)
      const all = await UserSearchService.getAllUsers(isRefresh ? undefined : showStored)
      isPartOfAll = all.moreHitsAvailable
      if (isAdvanced.value) return
      if (text.value.trim()) await findByName(isRefresh) // the list in which it looks is a new one
      else if (isNewest()) merge(all)
    }, isRefresh)

  /** Looks through the stored list of all users; the server is only asked when there is none, or it can't hold them all. */
  const findByName = (isRefresh = false) =>
    run(async (isNewest) => {
      const find = () => UserSearchService.findUsersInCache(text.value, enabledOnly)
      const hits = await find().catch(() => UserSearchService.getAllUsers().then(find))
      const held = UserSearchService.findUsersInOwnGroups(text.value, enabledOnly)
      if (!isNewest()) return
      const users = UserSearchService.mergeSearchResult(held, hits)
      fill({ ...only(users), moreHitsAvailable: isPartOfAll })
      if (!isPartOfAll) return
      const others = await UserSearchService.serverBasicSearch(text.value, enabledOnly).catch(
        (failure) => void reportFailure(failure, 'PeopleSearch: Error looking for people beyond the list'),
      )
      if (!others || !isNewest()) return
      const all = UserSearchService.mergeSearchResult(users, others.allUsersFromServer)
      // The list may hold those whom the server has left out. It also counts closed accounts, which the search may not show.
      const moreHitsAvailable = others.moreHitsAvailable && all.length < others.fullCount
      fill({
        allUsersFromServer: all,
        fullCount: moreHitsAvailable ? others.fullCount : all.length,
        moreHitsAvailable,
      })
    }, isRefresh)

  /** Brings what has changed meanwhile. The list stays where it is; the hits of the form stay too, by their present names. */
  function refresh() {
    if (isAdvanced.value) void UserCacheService.refreshUsers(found.value.allUsersFromServer.map(({ user }) => user.id))
    else void loadAll(true)
  }

  const search = () => (text.value.trim() ? findByName() : loadAll())

  const findByForm = (showHits: () => void) =>
    run(async (isNewest) => {
      const people = await instead?.()
      const filter = { ...(enabledOnly && { enabled: true }), ...filterOf(choices) }
      const result = people ? only(people) : await UserSearchService.serverAdvancedSearch(filter)
      if (!isNewest()) return
      if (people) fill(result)
      else merge(result, filter)
      await nextTick()
      showHits()
    })

  function advancedSearch() {
    closeSoftKeyboard()
    return findByForm(showResults)
  }

  /** What has failed is asked for again, mostly by itself: whoever types meanwhile goes on. */
  const retry = () => (isAdvanced.value ? findByForm(() => softKeyboard.isOpen || showResults()) : search())

  function toggleMode() {
    closeSoftKeyboard()
    isAdvanced.value = !isAdvanced.value
    return isAdvanced.value ? show(nobody) : search()
  }

  void loadAll()
  return {
    text,
    isAdvanced,
    choices,
    found,
    /** Whether an empty list is an answer: the form shows nobody before it has been sent. */
    hasAnswer: computed(() => (isAdvanced.value ? found.value !== nobody : Boolean(text.value))),
    searchNumber,
    /** The people as a `ListPage` shows them. */
    list: computed(() => ({
      items: found.value.allUsersFromServer,
      idOf: ({ user }: UserWrapper) => user.id,
      loading: isSearching.value,
      error: error.value,
      onRetry: retry,
    })),
    searched,
    isSearching,
    error,
    show,
    search,
    refresh,
    advancedSearch,
    retry,
    toggleMode,
  }
}
