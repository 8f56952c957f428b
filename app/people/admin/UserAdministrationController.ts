/*
 * Extends the directory of people with what administrators do: editing profiles, changing
 * pictures, handing out codes, locking, deleting and exporting. The functions work on one shared
 * directory controller, which holds the search, its results and the choices in the form. The menu
 * for a person is put together from that person's state and rights when it opens, and the list is
 * sorted anew after an edit or a successful account change.
 */
import { computed } from 'vue'
import { invitationText } from '@/account/invitation/invitationText'
import { XlsxService } from '@/document/spreadsheet/XlsxService'
import { pickPortrait } from '@/document/upload/pickPortrait'
import { t } from '@/shell/languages/texts'
import { openDialog } from '@/ui/modal/openDialog'
import { reportFailure } from '@/ui/modal/reportFailure'
import { showActions, type SheetAction } from '@/ui/modal/showActions'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { canRegister } from '@/user/data/smallProfile'
import type { UserSearchFilter, UserWrapper } from '@/user/data/User'
import { filterOf } from '@/user/search/searchChoices'
import { UserSearchService } from '@/user/search/UserSearchService'
import { useDirectoryController, useNewsOfPeople } from '../directory/DirectoryController'
import { sendPicture } from '../edit/sendPicture'
import { UserExportService } from '../export/UserExportService'
import { changeAccount, type AccountChange } from '../leaving/changeAccount'
import { profileRights } from '../profile/profileRights'

/** Whoever hasn't registered yet can't have a picture. */
export const mayHavePicture = ({ smallProfile }: UserWrapper) => !smallProfile.isCreated && !smallProfile.isInvited

/** The directory, with all that administrators do with the people in it. */
export function useUserAdministrationController(showResults: () => void) {
  const people = useDirectoryController(showResults)

  useNewsOfPeople('user-administration', people.refresh)

  // Sorting waits until the dialog is closed, since an edit can change where the person belongs in
  // the list.
  async function editProfile(userWrapper: UserWrapper) {
    const dialog = ZvModalService.showEditProfile({ userWrapper })
    await openDialog(dialog, 'AppAdminUserAdministrationController: Close editprofile modal with error')
    people.sortAnew()
  }

  const showCode = (userWrapper: UserWrapper) =>
    openDialog(
      ZvModalService.showInviteeSignUpInstructions({ userWrapper }),
      'AppAdminUserAdministrationController: Close show invitee sign up instructions with error',
    )

  // Checks again whether a picture is possible, because this function is also handed out and can
  // be called without the menu. If it isn't, or nothing was picked, nothing is sent.
  async function changePicture(wrapper: UserWrapper, event?: Event) {
    const picked = mayHavePicture(wrapper) && (await pickPortrait(event))
    if (picked) await sendPicture(wrapper.user.id, picked).catch(() => undefined) // the user has been told
  }

  /** Most leavers are only locked out: their names and documents stay then. */
  const accountAction = ({ user }: UserWrapper, change: AccountChange): SheetAction => ({
    text: t(`userprofile.asbutton.${change}_user`),
    icon: ({ activate: 'unlockMenu', deactivate: 'lockMenu', delete: 'delete' } as const)[change],
    isNegative: change !== 'activate',
    // A failed change becomes undefined here, so the list is sorted only after a change that gave
    // a result.
    run: async () => (await changeAccount(change)(user.id).catch(() => undefined)) && people.sortAnew(), // the user has been told
  })

  // Entries that don't apply are passed as false. A person gets either the picture or the code,
  // never both: somebody invited who can still register sees the code, somebody registered the
  // picture. An enabled account offers deactivating, any other activating, and deleting depends on
  // a right of its own.
  const showMenu = (wrapper: UserWrapper, event: Event) =>
    showActions<unknown>(
      undefined,
      [
        { text: t('common.button.open_profile'), icon: 'contacts', run: () => people.openProfile(wrapper.user.id) },
        { text: t('common.button.edit_profile'), icon: 'edit', run: () => editProfile(wrapper) },
        mayHavePicture(wrapper)
          ? { text: t('common.button.edit_avatar_image'), icon: 'camera', run: () => changePicture(wrapper) }
          : canRegister(wrapper.smallProfile) && {
              text: invitationText(),
              icon: 'unread',
              run: () => showCode(wrapper),
            },
        profileRights(wrapper).mayLock && accountAction(wrapper, wrapper.user.enabled ? 'deactivate' : 'activate'),
        profileRights(wrapper).mayDelete && accountAction(wrapper, 'delete'),
      ],
      event,
    )

  // Takes the filter as it is: the action for all users passes an empty one, the action for the
  // result what was searched.
  async function exportPeople(filter: UserSearchFilter) {
    // Starts loading while the search is still running, so that the two waits overlap. A failure
    // here must not stop the export, hence the catch of its own.
    void XlsxService.init().catch(() => undefined) // it is asked for again when the people are there
    try {
      // The search must be finished before the file can be made from it. Both happen inside the
      // spinner, and a failure of either ends in the catch below.
      await withSpinner(async () =>
        UserExportService.generateExportFile(await UserSearchService.serverExportSearch(filter)),
      )
    } catch (error) {
      reportFailure(error, 'AppAdminUserAdministrationController: Error exporting users', { tell: true })
    }
  }

  /** Exports the people in the list; before the first search those whom the form asks for. */
  const exportResult = () =>
    exportPeople(Object.keys(people.searched).length ? people.searched : filterOf(people.choices))

  /** What can be done with the list. */
  const listActions = computed<SheetAction[]>(() => [
    {
      text: t('userdirectory.search.label.send_code_to_users'),
      icon: 'unread',
      // With an empty list a tap does nothing, as there is nobody to show codes for.
      run: () => people.found.allUsersFromServer.length > 0 && people.showCodes(),
    },
    { text: t('users.navbar.label.export-all-users'), icon: 'downloadSmall', run: () => exportPeople({}) },
    {
      text: t('users.navbar.label.export-search-result'),
      icon: 'downloadSmall',
      run: exportResult,
      reason: people.isAdvanced ? undefined : t('users.helptext.export-search-result'),
    },
  ])

  /** Shows the actions in a sheet, since phones have no room for buttons. */
  const showListActions = (event: Event) =>
    showActions<unknown>(
      undefined,
      [
        people.isAdvanced && { text: t('common.label.add_user'), icon: 'addMember', run: people.inviteUser },
        ...listActions.value,
      ],
      event,
    )

  // Editing, codes and account changes aren't handed out; they are reached through showMenu. The
  // people returned are the same object that the functions here work on, so a caller sees each new
  // order of the list.
  return { people, listActions, showListActions, showMenu, changePicture }
}
