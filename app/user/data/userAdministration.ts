/*
 * Runs each administrative action on another user through the same steps: load the user, ask, send
 * the request, then merge the expected change into the held record. The actions differ only in the
 * data they hand to administer. Failures are told to the user where the spinner is handled and
 * then thrown on, so a caller gets true, false or a rejection and need not report anything itself.
 */
import { BASE_CONFIG } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { popupTexts } from '@/shell/languages/popupTexts'
import { t, type PopupUnder, type TextKey } from '@/shell/languages/texts'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import { NOTHING_WRITTEN, tellIfImpossible } from '@/ui/modal/tellIfImpossible'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { Id } from '@/shell/records'
import { getUser } from './getUser'
import { leadsOthers, type Right } from './leadsOthers'
import type { User, UserWrapper } from './User'
import { UserDataService } from './UserDataService'
import * as userStore from './userStore'

declare module '@/shell/events' {
  interface AppEvents {
    /** An administrator has deleted a user. */
    'user:deleted': undefined
  }
}

interface Action {
  /** Names the texts of the question. */
  name: PopupUnder<'editprofile.popup'>
  okText: TextKey
  /**
   * Called as a plain function after destructuring, so it must not depend on `this`.
   */
  request(id: Id): Promise<unknown>
  /**
   * Merged into the held user once the server has agreed; the content of its answer is not used.
   */
  change: Partial<User>
  /** What superiors need for it besides their role. */
  right?: Right
  /** The account of the stores' reviewers must stay usable. */
  notForReviewer?: boolean
}

/** Asks first. Resolves with true when it is done and with false when the answer was no; fails when the server refuses. */
async function administer(
  userId: Id,
  { name, okText, request, change, right, notForReviewer }: Action,
): Promise<boolean> {
  // An unknown user ends the action here, before any question is asked.
  const wrapper = await findUser(userId)
  // The caller gets false, just as if the question had been answered with no.
  if (notForReviewer && isReviewer(wrapper.user)) {
    await ZvPopupService.alert(...popupTexts('editprofile.popup', 'do_not_delete_or_deactivate_apple_review_user'))
    return false
  }

  const { userDisplayName } = wrapper.smallProfile
  const texts = popupTexts('editprofile.popup', name, { userDisplayName })
  if (!(await ZvPopupService.confirm(...texts, t(okText, { userDisplayName })))) return false

  // A refused request throws here, so the held record stays as it was and no success is shown.
  await withSpinner(request(userId), right)
  NotificationFactory.success()
  Object.assign(wrapper.user, change)
  userStore.changed(wrapper)
  return true
}

/**
 * Two kinds of result count as no user: the plain string that stands for authors who are no
 * persons, and the placeholder with userLoadingError. Both would leave nothing real to change.
 */
async function findUser(id: Id): Promise<UserWrapper> {
  const wrapper = await withSpinner(getUser(id))
  NotificationFactory.hide()
  if (typeof wrapper !== 'string' && !wrapper.userLoadingError) return wrapper
  NotificationFactory.unexpectedError()
  throw new Error(`UserCacheService: There is no user ${id} to change`)
}

/**
 * On success the spinner stays up, and the caller must replace or hide it: findUser hides it
 * before the question, administer shows the success. On failure it is hidden here.
 */
async function withSpinner<T>(request: Promise<T>, right?: Right) {
  NotificationFactory.showWithSpinner()
  try {
    return await request
  } catch (error) {
    NotificationFactory.hide()
    // The general report comes only when tellIfImpossible has not already explained the failure,
    // so the user reads one message. While the user is being loaded, `right` is undefined.
    if (!(await tellIfImpossible(error, () => leadsOthers(right), NOTHING_WRITTEN)))
      reportFailure(error, 'UserCacheService: Error changing a user', { tell: true })
    throw error
  }
}

/**
 * Without the Boolean check, a user without a name would match a configuration without a reviewer,
 * as undefined equals undefined.
 */
const isReviewer = ({ username }: User) => Boolean(username) && username === BASE_CONFIG.settings.storeReviewUsername

async function deleteUser(userId: Id) {
  const isDone = await administer(userId, {
    name: 'delete_user',
    okText: 'editprofile.popup.oktext.delete_user',
    request: UserDataService.deleteUser,
    change: { state: 'DELETED' },
    right: 'deleteUserSuperiorEnabled',
    notForReviewer: true,
  })
  // Not sent when the question was answered with no; a failed request has already thrown above.
  if (isDone) appEvents.send('user:deleted')
  return isDone
}

/** Gives a role, or takes it. */
const roleChange = (name: Action['name'], request: Action['request'], change: Partial<User>) => (userId: Id) =>
  administer(userId, {
    name,
    okText: `common.button.yes_${name.startsWith('add') ? 'make' : 'withdraw'}`,
    request,
    change,
  })

/** What administrators do with other users. */
export const userAdministration = {
  activateUser: (userId: Id) =>
    administer(userId, {
      name: 'activate_user',
      okText: 'editprofile.popup.oktext.activate_user',
      request: UserDataService.activateUser,
      change: { enabled: true },
      right: 'deactivateUserSuperiorEnabled',
    }),
  // Shares its right with activating, but only this direction is barred for the reviewer account.
  deactivateUser: (userId: Id) =>
    administer(userId, {
      name: 'deactivate_user',
      okText: 'editprofile.popup.oktext.deactivate_user',
      request: UserDataService.deactivateUser,
      change: { enabled: false },
      right: 'deactivateUserSuperiorEnabled',
      notForReviewer: true,
    }),
  deleteUser,
  addRoleAppAdmin: roleChange('add_role_app_admin', UserDataService.addRoleAppAdmin, { admin: true }),
  removeRoleAppAdmin: roleChange('remove_role_app_admin', UserDataService.removeRoleAppAdmin, { admin: false }),
  addRoleAppSuperior: roleChange('add_role_app_superior', UserDataService.addRoleAppSuperior, { superior: true }),
  removeRoleAppSuperior: roleChange('remove_role_app_superior', UserDataService.removeRoleAppSuperior, {
    superior: false,
  }),
}
