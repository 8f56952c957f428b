import { computed, reactive, ref, shallowRef } from 'vue'
import { newestOnly } from '@/shell/newestOnly'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { Id } from '@/shell/records'
import { bySortName } from '../data/smallProfile'
import type { SmallProfile } from '../data/User'
import { UserCacheService } from '../data/UserCacheService'
import { reportFailure } from '@/ui/modal/reportFailure'
import { openDialog } from '@/ui/modal/openDialog'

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
  headerTranslationKey: string
  /** The titles of the two lists. */
  doneTranslationKey?: string
  notDoneTranslationKey?: string
  notDoneYetTranslationKey?: string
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

/** So many profiles are asked for at once. */
const FIRST_PAGE = 41

const byName = (a: ShownUser, b: ShownUser) => bySortName(a.smallProfile, b.smallProfile)

export function useStatisticUserDialogController(parameters: StatisticUserDialogParameters) {
  const { optionalAllUserIds, optionalAllUserGroupIds = [] } = parameters
  const entries = shallowRef<ReadStatisticEntry[]>([])
  const profiles = reactive(new Map<Id, SmallProfile>())
  const isComplete = ref(false)
  const shown = computed(() => (isComplete.value ? entries.value : entries.value.slice(0, FIRST_PAGE)))

  async function loadProfile({ userId, smallProfile }: ReadStatisticEntry) {
    if (profiles.has(userId)) return
    if (smallProfile) return void profiles.set(userId, smallProfile)
    const user = await UserCacheService.getUser(userId).catch(() => undefined) // logged there
    if (typeof user === 'object') profiles.set(userId, user.smallProfile)
  }

  function show(users: ReadStatisticEntry[]) {
    entries.value = users.filter(Boolean)
    isComplete.value = entries.value.length < FIRST_PAGE
    shown.value.forEach(loadProfile)
  }
  function showMore() {
    isComplete.value = true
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
      if (users) show(users)
    } catch (error) {
      // Whoever asked the server has told the user.
      reportFailure(error, 'StatisticUserDialogController: Error loading the list')
    } finally {
      isChanging.value = false
    }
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

  show(parameters.users)
  void change(parameters.refresh)
  void loadAudience()

  return {
    displaySelection: ref<'READS' | 'UNREADS'>('READS'),
    allUsersCount: computed(() => entries.value.length),
    moreAvailable: computed(() => !isComplete.value),
    usersInList: computed(() =>
      shown.value
        .map(({ userId, byUserId }): ShownUser => ({
          userId,
          smallProfile: profiles.get(userId),
          readFlagTriggeredFromAnotherUser: Boolean(byUserId) && byUserId !== userId,
        }))
        .toSorted(byName),
    ),
    usersNotInList: computed(() => {
      const inList = new Set(entries.value.map(({ userId }) => userId))
      return audience.value.filter(({ userId }) => !inList.has(userId)).toSorted(byName)
    }),
    audienceState,
    isChanging,
    loadAudience,
    showMore,
    openUserProfileModal,
    putElementOfAnotherUserAsRead: ({ userId }: ShownUser) =>
      change(parameters.putAsRead && (() => parameters.putAsRead!(userId))),
    putElementOfAnotherUserAsUnread: ({ userId }: ShownUser) =>
      change(parameters.putAsUnread && (() => parameters.putAsUnread!(userId))),
  }
}

async function openUserProfileModal(userId: Id) {
  const dialog = ZvModalService.showUserProfile({ userId, modalId: 'modal-userprofile' })
  await openDialog(dialog, 'StatisticUserDialogController: Error opening a profile')
}
