/*
 * Keeps the list of user imports current and offers the actions that fit the state of each. The
 * list loads when the view is entered, at a fixed interval while it is shown, and after each
 * confirmed change. Inviting, canceling and deleting share `change`, which asks first, does the
 * work and then reloads. Reports and sign-up codes are fetched separately and leave the list
 * alone.
 */
import { ref, shallowRef } from 'vue'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t, type PopupUnder, type TextKey } from '@/shell/languages/texts'
import { newestOnly } from '@/shell/newestOnly'
import { useIntervalWhileShown } from '@/shell/update/refreshWhileShown'
import { useViewEvents } from '@/shell/useViewEvents'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { openDialog } from '@/ui/modal/openDialog'
import { reportFailure } from '@/ui/modal/reportFailure'
import { showActions } from '@/ui/modal/showActions'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { UserImportHeader } from '@/user/data/UserImport'
import { UserDataService } from '@/user/data/UserDataService'
import { userStates } from '@/user/search/searchChoices'
import { UserSearchService } from '@/user/search/UserSearchService'
import { UserExportService } from '../export/UserExportService'
import { importMoves } from './importMoves'

/** Milliseconds between two looks at how far the imports are. */
const REFRESH = 10_000

/**
 * Gives undefined to a call that a newer one has overtaken, so an old answer can't replace a later
 * list.
 */
const loadNewest = newestOnly(UserDataService.loadUserImports)

/** All imports of the organisation and what can be done with each. */
export function useUserImportController() {
  const imports = shallowRef<UserImportHeader[]>([])
  const isLoading = ref(false)
  const hasFailed = ref(false)

  async function load() {
    isLoading.value = true
    try {
      const loaded = await loadNewest()
      // Leaves `isLoading` set on purpose, as the newer call is still under way and clears it when
      // done.
      if (!loaded) return // a newer call will tell
      // Comparing b with a puts the greatest `lastModified` first. These are compared as text, so
      // the order is right only while the strings sort by time.
      imports.value = loaded.toSorted((a, b) => b.lastModified.localeCompare(a.lastModified))
      hasFailed.value = false
    } catch (error) {
      // The imports loaded before stay in the list, and the next load that succeeds clears the
      // flag. The user isn't told through `tell`, as this runs again every 10 seconds.
      hasFailed.value = true
      reportFailure(error, 'UserImportController: Error loading import meta data')
    }
    isLoading.value = false
  }

  useViewEvents({ entered: load })
  useIntervalWhileShown('user-import', load, REFRESH, true) // it goes on by itself

  /** Asks before a change, makes it while a spinner shows, and brings the list up to date. */
  async function change(
    question: PopupUnder<'users.popup'>,
    okText: TextKey,
    logText: string,
    work: () => Promise<unknown>,
    { text, ...options }: { text?: string; cancelText?: string; isNegative?: boolean } = {},
  ) {
    // The question's key picks both texts: `delete_import` gives `users.popup.title.delete_import`
    // and `users.popup.body.delete_import`.
    const [title, body] = [t(`users.popup.title.${question}`), t(`users.popup.body.${question}`)]
    // A no ends it here: no request is made and the list isn't reloaded.
    if (!(await ZvPopupService.confirm(title, body, t(okText), options))) return
    try {
      await withSpinner(work, text)
      // Only the deletion passes a `text`, so only it gets a worded success notice; the others
      // pass undefined.
      NotificationFactory.success(text && t('common.notification.delete_success'))
    } catch (error) {
      // A conflict while canceling means that the import has already finished. That is a warning,
      // not a failure; a conflict in any other change is reported as an error.
      const isOver = question === 'cancel_import' && ServerErrorService.conflict(error)
      const over = 'can_not_cancel_import_already_done'
      if (isOver)
        NotificationFactory.warning(t(`users.notification.body.${over}`), t(`users.notification.title.${over}`))
      else reportFailure(error, `UserImportController: Error ${logText}`, { tell: true })
    }
    // Reached after success and failure alike, since a conflict also shows that the list is out of
    // date.
    void load()
  }

  async function saveReport(id: string) {
    try {
      // The list holds just headers, so the whole import is loaded before the report is made. The
      // spinner covers both steps.
      await withSpinner(async () => UserExportService.generateReportFile(await UserDataService.loadUserImport(id)))
    } catch (error) {
      reportFailure(error, 'UserImportController: Error loading import for report', { tell: true })
    }
  }

  function showImportActionSheet({ id, state }: UserImportHeader, clickEvent: Event) {
    // `DONE_RUN_WITHOUT_INVITATION` also starts with `DONE`, so such an import offers both its
    // report and the invitation.
    const isOver = state.startsWith('DONE') || state === 'CANCEL'
    // Gives back a function, so the request starts only when `change` calls it after the user has
    // agreed.
    const process = (action: 'INVITE' | 'CANCEL') => () => UserDataService.processImport(id, action)
    // A condition that isn't met leaves false in its place, while copying and deleting are offered
    // in any state. A `DRAFT` thus gets continue, copy and delete.
    void showActions(
      undefined,
      [
        state === 'DRAFT' && {
          text: t('users.label.continue_import'),
          icon: 'next',
          // A draft goes on at step 2, the same step that follows a stored file.
          run: () => importMoves.enter(2, id),
        },
        isOver && { text: t('users.label.download_import_report'), icon: 'downloadSmall', run: () => saveReport(id) },
        state === 'DONE_RUN_WITHOUT_INVITATION' && {
          text: t('users.label.invite_created_users'),
          icon: 'unread',
          run: () => change('invite_import_users', 'common.button.yes_invite', 'inviting users', process('INVITE')),
        },
        {
          text: t('users.label.copy_configuration_for_new_import'),
          icon: 'copySmall',
          // Enters at step 1 with this import's id, because a copy needs a new file.
          run: () => importMoves.enter(1, id),
        },
        state.startsWith('RUN') && {
          text: t('users.label.cancel_import'),
          icon: 'cancel',
          isNegative: true,
          // The button that declines gets its own text, as a plain cancel could be taken for
          // canceling the import.
          run: () =>
            change('cancel_import', 'users.label.cancel_import', 'canceling import', process('CANCEL'), {
              cancelText: t('users.label.keep_import'),
            }),
        },
        {
          text: t('users.label.delete_import'),
          icon: 'delete',
          isNegative: true,
          // `text` is split off for the spinner and the success notice, while `isNegative` goes on
          // to the question.
          run: () =>
            change(
              'delete_import',
              'common.button.yes_delete',
              'deleting import meta data',
              () => UserDataService.deleteUserImport(id),
              { text: t('common.notification.delete_progress'), isNegative: true },
            ),
        },
      ],
      clickEvent,
    )
  }

  /** Shows the codes of all who haven't been sent one, also as sheets to be printed. */
  async function showCodes() {
    const { filter } = userStates.user_state_created
    // The search starts here with its own spinner, and the dialog opens only once the people are
    // found. If the search fails, `openDialog` receives the rejection and no dialog is shown.
    const search = withSpinner(() => UserSearchService.serverAdvancedSearch(filter))
    await openDialog(
      search.then(({ allUsersFromServer: invitedUserWrappers }) =>
        ZvModalService.showInviteesSignUpInstructions({ invitedUserWrappers }),
      ),
    )
  }

  return { imports, isLoading, hasFailed, load, showImportActionSheet, saveReport, showCodes }
}
