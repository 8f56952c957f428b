/*
 * Builds the sections of buttons for a profile from the rights that the controller has worked out.
 * Each entry stands behind its right, which leaves false in the list where it is missing, and the
 * end drops those and any section left empty. Roles and locking run through administer, which
 * loads the person again afterwards, whereas deleting has its own way because it closes the
 * profile.
 */
import {
  mdiAccountCheckOutline,
  mdiAccountOffOutline,
  mdiDeleteOutline,
  mdiLinkVariant,
  mdiPencilOutline,
  mdiPrinterOutline,
  mdiSend,
  mdiShieldAccountOutline,
  mdiShieldOffOutline,
} from '@quasar/extras/mdi-v7'
import { invitationText } from '@/account/invitation/invitationText'
import { Config } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { ZvUtilsService } from '@/ui/utilities/ZvUtilsService'
import { UserCacheService } from '@/user/data/UserCacheService'
import { changeAccount } from '../leaving/changeAccount'
import type { useUserProfileController } from './UserProfileController'

interface ProfileAction {
  icon: string
  text: string
  /** The action takes something away. */
  isNegative?: boolean
  /**
   * Gets the event of the click; what it returns isn't specified.
   */
  run(event: Event): unknown
}

export interface ProfileSection {
  title: string
  actions: ProfileAction[]
}

type Profile = ReturnType<typeof useUserProfileController>
/**
 * Taken from the controller, so that the type follows when administer changes.
 */
type Change = Parameters<Profile['administer']>[0]

/** What the signed-in user can do with the shown person, under its headings; empty ones are left out. */
export function profileActions({ wrapper, rights, administer, ...profile }: Profile): ProfileSection[] {
  // Both are read at the time of the call, so the list has to be built again when the person or
  // the rights change.
  const [person, may] = [wrapper.value, rights.value]
  // Nobody is known before the first load ends if the cache had no record, and a deleted person
  // has no actions, not even the link.
  if (!person || !may || person.smallProfile.deleted) return []
  const { admin, superior, enabled } = person.user

  /** An action that gives a role or takes it. */
  const role = (name: 'app_admin' | 'app_superior', isHeld: boolean, change: Change): ProfileAction => ({
    icon: isHeld ? mdiShieldOffOutline : mdiShieldAccountOutline,
    text: t(`userprofile.button.${isHeld ? 'remove' : 'add'}_role_${name}`),
    isNegative: isHeld,
    // administer supplies the user's id to the change and reloads unless the change answers false,
    // so the button turns round once the new record is there.
    run: () => administer(change),
  })

  // The link has no condition, so this section is there for everybody who isn't deleted.
  const general: (ProfileAction | false)[] = [
    may.maySendCodeAgain && { icon: mdiSend, text: invitationText(), run: profile.sendCode },
    may.mayEdit && { icon: mdiPencilOutline, text: t('common.label.edit_profile'), run: profile.edit },
    { icon: mdiLinkVariant, text: t('userprofile.button.copy_user_profile_link'), run: profile.copyLink },
    // The web view of a device can't print.
    Config.IsBuildTargetBrowser && {
      icon: mdiPrinterOutline,
      text: t('userprofile.button.print_user_profile'),
      run: ZvUtilsService.printModal,
    },
  ]
  // Taken out of the service and passed on as plain functions, so they have to work without it as
  // their this.
  const { addRoleAppAdmin, removeRoleAppAdmin, addRoleAppSuperior, removeRoleAppSuperior } = UserCacheService
  // The record decides the direction: for somebody with admin set, the button removes the role,
  // shows the crossed shield and counts as negative.
  const roles = [
    may.mayChangeAdmin && role('app_admin', admin, admin ? removeRoleAppAdmin : addRoleAppAdmin),
    may.mayChangeSuperior && role('app_superior', superior, superior ? removeRoleAppSuperior : addRoleAppSuperior),
  ]
  const lifecycle: (ProfileAction | false)[] = [
    may.mayLock && {
      icon: enabled ? mdiAccountOffOutline : mdiAccountCheckOutline,
      text: t(`userprofile.asbutton.${enabled ? 'deactivate' : 'activate'}_user`),
      isNegative: enabled,
      // The direction is fixed when the list is built: an enabled account gives deactivate, a
      // disabled one activate.
      run: () => administer(changeAccount(enabled ? 'deactivate' : 'activate')),
    },
    may.mayDelete && {
      icon: mdiDeleteOutline,
      text: t('userprofile.asbutton.delete_user'),
      isNegative: true,
      run: profile.deleteUser,
    },
  ]
  // Only false is dropped from the lists, so the rights used above must be real booleans; an
  // undefined would stay in as an entry.
  return [
    { title: t('common.label.general'), actions: general },
    { title: t('userprofile.label.roles'), actions: roles },
    { title: t('userprofile.label.lifecycle'), actions: lifecycle },
  ]
    .map(({ title, actions }) => ({ title, actions: actions.filter((action) => action !== false) }))
    .filter(({ actions }) => actions.length)
}
