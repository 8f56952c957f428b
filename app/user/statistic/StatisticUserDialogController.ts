import type { TextKey } from '@/shell/languages/texts'
import { computed, reactive, ref, shallowRef } from 'vue'
import { newestOnly } from '@/shell/newestOnly'
import type { Id } from '@/shell/records'
import { bySortName, canSignIn, countUnregistered, isCounted } from '../data/smallProfile'
import type { SmallProfile } from '../data/User'
import { UserCacheService } from '../data/UserCacheService'
import { reportFailure } from '@/ui/modal/reportFailure'
import { isPrinting } from '@/ui/utilities/printing'

export interface ReadStatisticEntry {
  userId: Id
  /** Who has set the user's read flag. */
  byUserId?: Id
  /** Loaded when it isn't given. */
  smallProfile?: SmallProfile
}
/** The new list; nothing when it is still the old one. */
type NewEntries = Promise<ReadStatisticEntry[] | undefined>

export interface StatisticUserDialogParameters {
  users: ReadStatisticEntry[]
  /** What these users have done, as "opened". */
  headerTranslationKey: TextKey
  /** What it is about: on the screen it was open just now, on paper the list stands alone. */
  about?: string
  /** The titles of the two lists. */
  doneTranslationKey?: TextKey
  notDoneTranslationKey?: TextKey
  notDoneYetTranslationKey?: TextKey
  hideEmptyState?: boolean
  /** Also shows who of the audience isn't among the users. */
  showTopButtonBar?: boolean
  allowOverwriteReads?: boolean
  refresh?(): NewEntries
  putAsRead?(userId: Id): NewEntries
  putAsUnread?(userId: Id): NewEntries
  optionalAllUserIds?: Id[]
  optionalAllUserGroupIds?: Id[]
}

export interface ShownUser {
  userId: Id
  /** Absent while it loads. */
  smallProfile?: SmallProfile
  readFlagTriggeredFromAnotherUser?: boolean
}

const FIRST_PAGE = 41

const byName = (a: ShownUser, b: ShownUser) => bySortName(a.smallProfile, b.smallProfile)
/** Who can't sign in stands at the end of those who haven't done it: an owner can still say that they have. */
const canDoIt = ({ smallProfile }: ShownUser) => !smallProfile || canSignIn(smallProfile)
/** What the app holds of a user, without asking the server. */
const profileOf = ({ userId, smallProfile }: ReadStatisticEntry) =>
  smallProfile ?? UserCacheService.findKnownUser(userId)?.smallProfile

export function useStatisticUserDialogController(parameters: StatisticUserDialogParameters) {
  const { optionalAllUserIds, optionalAllUserGroupIds = [] } = parameters
  const entries = shallowRef<ReadStatisticEntry[]>([])
  const profiles = reactive(new Map<Id, SmallProfile>())
  /** How much of the list is shown. */
  const extent = ref<'unsorted' | 'first' | 'all'>('all')
  const isWhole = () => extent.value === 'all' || isPrinting.value
  const shown = computed(() => (isWhole() ? entries.value : entries.value.slice(0, FIRST_PAGE)))

  async function loadProfile(entry: ReadStatisticEntry) {
    const { userId } = entry
    if (profiles.has(userId)) return
    const known = profileOf(entry)
    if (known) return void profiles.set(userId, known)
    const user = await UserCacheService.getUser(userId).catch(() => undefined) // logged there
    if (typeof user === 'object') profiles.set(userId, user.smallProfile)
  }

  let newest: ReadStatisticEntry[] = []
  async function show(users: ReadStatisticEntry[]) {
    const all = users.filter(Boolean)
    newest = all
    const isLong = all.length >= FIRST_PAGE
    const isFirst = !entries.value.length
    if (isFirst || !isLong) entries.value = all
    if (isFirst) extent.value = isLong ? 'unsorted' : 'all'
    if (isLong) {
      // Who isn't found by name seems not to be in the list: its first page needs the names of all.
      await UserCacheService.preloadUsers(all.filter((entry) => !profileOf(entry)).map(({ userId }) => userId))
      if (newest !== all) return
      entries.value = all.toSorted((a, b) => bySortName(profileOf(a), profileOf(b)))
      if (extent.value === 'unsorted') extent.value = 'first'
    }
    shown.value.forEach(loadProfile)
  }
  function showMore() {
    extent.value = 'all'
    shown.value.forEach(loadProfile)
  }

  /** Of several changes at a time the last one's answer is the current list. */
  const ask = newestOnly((request: () => NewEntries) => request())
  const isChanging = ref(false)
  async function change(request: (() => NewEntries) | undefined) {
    if (!request) return
    isChanging.value = true
    try {
      const users = await ask(request)
      if (users) void show(users)
    } catch (error) {
      // Whoever asked the server has told the user.
      reportFailure(error, 'StatisticUserDialogController: Error loading the list')
    } finally {
      isChanging.value = false
    }
  }

  /** Takes over who has come meanwhile, while somebody looks at the list. */
  async function follow() {
    if (isChanging.value) return
    const users = await ask(parameters.refresh!).catch(() => undefined) // logged there
    if (users) void show(users)
  }

  const audience = shallowRef<ShownUser[]>([])
  const audienceState = ref<'loading' | 'loaded' | 'failed'>('loaded')
  async function loadAudience() {
    if (!optionalAllUserIds) return
    audienceState.value = 'loading'
    try {
      const all = { userIds: optionalAllUserIds, userGroupIds: optionalAllUserGroupIds }
      audience.value = await UserCacheService.loadUserVisibility(all)
      audienceState.value = 'loaded'
    } catch (error) {
      reportFailure(error, 'StatisticUserDialogController: Error loading user visibility')
      audienceState.value = 'failed'
    }
  }

  const usersNotInList = computed(() => {
    const inList = new Set(entries.value.map(({ userId }) => userId))
    const others = audience.value.filter(({ userId }) => !inList.has(userId))
    return others.toSorted((a, b) => Number(canDoIt(b)) - Number(canDoIt(a)) || byName(a, b))
  })

  void show(parameters.users)
  void change(parameters.refresh)
  void loadAudience()

  return {
    displaySelection: ref<'READS' | 'UNREADS'>('READS'),
    allUsersCount: computed(() => entries.value.length),
    moreAvailable: computed(() => extent.value === 'first'),
    usersInList: computed(() =>
      shown.value
        .map((entry): ShownUser => ({
          userId: entry.userId,
          smallProfile: profiles.get(entry.userId) ?? profileOf(entry),
          readFlagTriggeredFromAnotherUser: Boolean(entry.byUserId) && entry.byUserId !== entry.userId,
        }))
        .toSorted(byName),
    ),
    usersNotInList,
    missingCount: computed(() => usersNotInList.value.filter(({ smallProfile }) => isCounted(smallProfile)).length),
    /** Who of them is still to come. */
    unregisteredCount: computed(() => countUnregistered(usersNotInList.value)),
    audienceState,
    isChanging,
    follow,
    loadAudience,
    showMore,
    /** Says of somebody that they have done it, or that they haven't. */
    put: (as: 'putAsRead' | 'putAsUnread', { userId }: ShownUser) => change(() => parameters[as]!(userId)),
  }
}
