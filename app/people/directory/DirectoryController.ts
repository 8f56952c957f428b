import { computed, nextTick, reactive, ref, shallowRef } from 'vue'
import { AppInvitationService } from '@/account/invitation/AppInvitationService'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { AppSystemService } from '@/tenant/AppSystemService'
import { closeSoftKeyboard } from '@/ui/keyboard/softKeyboard'
import { openDialog } from '@/ui/modal/openDialog'
import { reportFailure } from '@/ui/modal/reportFailure'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { UserSearchFilter } from '@/user/data/User'
import { filterOf, newSearchChoices } from '@/user/search/searchChoices'
import { UserSearchService, type FoundUsers } from '@/user/search/UserSearchService'

const nobody: FoundUsers = { allUsersFromServer: [], fullCount: 0, moreHitsAvailable: false }

export function useDirectoryController(showResults: () => void) {
  const text = ref('')
  const isAdvanced = ref(false)
  const choices = newSearchChoices()
  const found = shallowRef(nobody)
  const isSearching = ref(false)
  const error = ref<string>()
  /** The people of the list may still need their codes. */
  const areInvited = ref(false)
  const mayInvite = computed(() =>
    AppSystemService.isProtectedButAllowedForCurrentUser(
      TenantConfigurationService.getTenantProperties().inviteNotRegisteredUsersProtection,
    ),
  )
  let newest = 0

  /** Only the newest search fills the list, however the answers come in. */
  async function run(search: (isNewest: () => boolean) => Promise<unknown>) {
    const mine = ++newest
    const isNewest = () => mine === newest
    isSearching.value = true
    error.value = undefined
    try {
      await search(isNewest)
    } catch (failure) {
      reportFailure(failure, 'UserDirectoryController: Error loading users')
      if (isNewest()) error.value = t('common.label.loading_error')
    } finally {
      if (isNewest()) isSearching.value = false
    }
  }

  function show(result: FoundUsers, filter: UserSearchFilter = {}) {
    const held = UserSearchService.advancedSearchInOwnGroups(filter)
    found.value = {
      ...result,
      allUsersFromServer: UserSearchService.mergeSearchResult(held, result.allUsersFromServer),
    }
  }

  const loadAll = () =>
    run(async (isNewest) => {
      const all = await UserSearchService.getAllUsers(undefined, (stored) => isNewest() && show(stored))
      if (isNewest()) show(all)
      else if (text.value && !isAdvanced.value) await findByName() // the list in which it looks is a new one
    })

  /** Looks through the stored list of all users; the server isn't asked. */
  const findByName = () =>
    run(async (isNewest) => {
      const hits = await UserSearchService.findUsersInCache(text.value)
      if (isNewest()) found.value = { ...nobody, allUsersFromServer: hits, fullCount: hits.length }
    })

  const search = () => (text.value ? findByName() : loadAll())

  const advancedSearch = () =>
    run(async (isNewest) => {
      closeSoftKeyboard()
      const filter = filterOf(choices)
      const result = await UserSearchService.serverAdvancedSearch(filter)
      if (!isNewest()) return
      show(result, filter)
      areInvited.value = filter.state === 'INVITED'
      await nextTick()
      showResults()
    })

  function toggleMode() {
    closeSoftKeyboard()
    isAdvanced.value = !isAdvanced.value
    areInvited.value = false
    if (!isAdvanced.value) return search()
    newest++
    isSearching.value = false
    found.value = nobody
  }

  /** Names and states follow by themselves, since the rows show the same objects as the profile. */
  async function openProfile(userId: Id) {
    await openDialog(
      ZvModalService.showUserProfile({ userId, modalId: 'modal-userprofile' }),
      'UserDirectoryController: Close userprofile modal with error',
    )
    const { allUsersFromServer: users, fullCount } = found.value
    const present = users.filter(({ smallProfile }) => !smallProfile.deleted)
    found.value = {
      ...found.value,
      allUsersFromServer: UserSearchService.mergeSearchResult(present, []),
      fullCount: fullCount - (users.length - present.length),
    }
  }

  async function inviteUser() {
    const result = await AppInvitationService.inviteUser().catch(() => undefined) // the user has been told
    if (!result) return
    newest++
    isSearching.value = isAdvanced.value = areInvited.value = false
    text.value = result.invitedUserWrapper.user.lastname ?? ''
    found.value = { ...nobody, allUsersFromServer: [result.invitedUserWrapper], fullCount: 1 }
  }

  const showCodes = () =>
    openDialog(
      ZvModalService.showInviteesSignUpInstructions({
        invitedUserWrappers: found.value.allUsersFromServer,
        modalId: 'modal-invitees-signup-instructions',
      }),
      'UserDirectoryController: Close show invitees sign up instructions with error',
    )

  void loadAll()
  return reactive({
    text,
    isAdvanced,
    choices,
    found,
    isSearching,
    error,
    mayInvite,
    mayShowCodes: computed(() => mayInvite.value && areInvited.value && found.value.allUsersFromServer.length > 0),
    search,
    advancedSearch,
    toggleMode,
    openProfile,
    inviteUser,
    showCodes,
  })
}
