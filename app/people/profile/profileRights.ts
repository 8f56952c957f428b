/*
 * Works out what the signed-in user sees and may do for one person, from three sources: the
 * session's roles, the tenant's switches and the person's record. Nothing is kept between calls,
 * so a change in any of them shows only after another call. profileActions turns several of these
 * rights into buttons.
 */
import { mayStartChat } from '@/group/create/groupRights'
import { UserService } from '@/shell/session/UserService'
import { AppSystemService } from '@/tenant/AppSystemService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { canRegister } from '@/user/data/smallProfile'
import type { UserWrapper } from '@/user/data/User'

/**
 * Called below without its object, so it must not depend on this.
 */
const { isProtectedButAllowedForCurrentUser: isAllowed } = AppSystemService

/** What the signed-in user may see and do in somebody's profile. */
export function profileRights({ user, smallProfile }: UserWrapper) {
  const tenant = TenantConfigurationService.getTenantProperties()
  // These are the roles of the viewer; those of the shown person are in user.
  const [isAdmin, isSuperior] = [UserService.hasRoleAdmin(), UserService.hasRoleSuperior()]
  const isOwn = user.id === UserService.getUserId()
  /** Superiors have no power over administrators: the server refuses it. */
  const isLeading = isAdmin || (isSuperior && !user.admin)
  const { deleted, isInvited } = smallProfile
  // Administrators pass without the tenant's switches, superiors need the one for each right, and
  // Boolean makes a missing switch a no. With only deleteUserSuperiorEnabled set, a superior may
  // delete an ordinary member but neither lock nor edit them. Changing the superior role needs no
  // switch. Apart from editing, these rights never hold for the own profile.
  return {
    isOwn,
    isIdCard: isOwn && Boolean(tenant.profileAsIdCardEnabled),
    /** The own roles are known from the session, before the record follows. */
    showsAdmin: user.admin || (isOwn && isAdmin),
    showsSuperior: user.superior || (isOwn && isSuperior),
    seesLogin: isOwn || isAdmin,
    mayChat: !isOwn && !deleted && mayStartChat(),
    maySendCode: canRegister(smallProfile) && isAllowed(tenant.inviteNotRegisteredUsersProtection),
    maySendCodeAgain: isInvited && canRegister(smallProfile) && isAdmin,
    mayEdit: isOwn || isAdmin || (isLeading && Boolean(tenant.editUserProfileSuperiorEnabled)),
    mayChangeAdmin: !isOwn && isAdmin,
    mayChangeSuperior: !isOwn && isLeading,
    mayLock: !isOwn && (isAdmin || (isLeading && Boolean(tenant.deactivateUserSuperiorEnabled))),
    mayDelete: !isOwn && (isAdmin || (isLeading && Boolean(tenant.deleteUserSuperiorEnabled))),
  }
}
