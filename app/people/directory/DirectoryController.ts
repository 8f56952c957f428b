import { computed, reactive } from 'vue'
import { AppInvitationService } from '@/account/invitation/AppInvitationService'
import { mayInvite } from '@/account/invitation/mayInvite'
import type { Id } from '@/shell/records'
import { useIntervalWhileShown } from '@/shell/update/refreshWhileShown'
import { useViewEvents } from '@/shell/useViewEvents'
import { openDialog } from '@/ui/modal/openDialog'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { openProfile } from '@/user/openProfile'
import { userStates } from '@/user/search/searchChoices'
import { usePeopleSearch } from '@/user/search/usePeopleSearch'
import { UserSearchService } from '@/user/search/UserSearchService'

/** So often, in milliseconds, people are asked for again, as their names elsewhere. */
const REFRESH_INTERVAL = 600_000

/** Refreshes a list of people that was out of sight or is left open: somebody may have come, or have another name. */
export function useNewsOfPeople(key: string, refresh: () => unknown) {
  useIntervalWhileShown(key, refresh, REFRESH_INTERVAL)
  useViewEvents({ returned: refresh })
}

/** For the directory, and for the list with which administrators look after the same people. */
export function useDirectoryController(showResults: () => void) {
  const people = usePeopleSearch({ showResults })
  const { text, isAdvanced, found, searched, show } = people
  /** The people of the list may still need their codes. */
  const areInvited = computed(() => isAdvanced.value && searched.value.state === 'INVITED')

  /** Names and states follow by themselves, since the rows show the same objects as the profile. */
  async function showPerson(userId: Id) {
    await openProfile(userId)
    sortAnew()
  }

  /** Sorts the list after a change of people in it: by their new names, without those who are gone. */
  function sortAnew() {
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
    isAdvanced.value = false
    text.value = result.invitedUserWrapper.user.lastname ?? ''
    show({ allUsersFromServer: [result.invitedUserWrapper], fullCount: 1, moreHitsAvailable: false })
  }

  /**
   * The people who haven't registered yet. A list that can't hold everybody lacks some of them: they are asked for
   * alone.
   */
  async function loadInvited() {
    const { allUsersFromServer: users, moreHitsAvailable } = found.value
    if (!moreHitsAvailable || (!isAdvanced.value && text.value.trim())) return users
    const filter = { ...userStates.user_state_created_or_invited.filter, ...searched.value }
    return (await withSpinner(() => UserSearchService.serverAdvancedSearch(filter))).allUsersFromServer
  }

  const showCodes = () =>
    openDialog(
      loadInvited().then((invitedUserWrappers) =>
        ZvModalService.showInviteesSignUpInstructions({ invitedUserWrappers }),
      ),
      'UserDirectoryController: Close show invitees sign up instructions with error',
    )

  return reactive({
    ...people,
    mayInvite: computed(mayInvite),
    mayShowCodes: computed(() => mayInvite() && areInvited.value && found.value.allUsersFromServer.length > 0),
    openProfile: showPerson,
    sortAnew,
    inviteUser,
    showCodes,
  })
}
