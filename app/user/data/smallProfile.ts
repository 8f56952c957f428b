import { isolated } from '@/shell/languages/isolated'
import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { ImageUrlService } from '@/tenant/ImageUrlService'
import { normalForm } from '@/ui/utilities/normalForm'
import { shortName } from '@/ui/utilities/shortened'
import type { SmallProfile, User } from './User'

/** "Berg, Anna", in short "A Berg". */
export function generateUserDisplayName(firstname?: string, lastname?: string, alias?: string, short = false) {
  if (!firstname || !lastname) return lastname || firstname || alias || ''
  return short ? `${[...firstname][0]} ${lastname}` : `${lastname}, ${firstname}`
}

/** With the blank "Schmid, Urs" stands before "Schmidt, Anna". */
const sortNameOf = ({ firstname, lastname, alias }: User) =>
  normalForm(shortName(lastname && firstname ? `${lastname} ${firstname}` : lastname || alias))

/** For lists by name; who is still to come, or can't be loaded, stands at their end. */
export const bySortName = (a?: SmallProfile, b?: SmallProfile) =>
  Number(!a?.userSortName) - Number(!b?.userSortName) || (a?.userSortName ?? '').localeCompare(b?.userSortName ?? '')

/** Whether something is meant for somebody: who is still to register counts like all others, who is locked out doesn't. */
export const isCounted = (profile?: SmallProfile) => profile?.enabled !== false && !profile?.deleted

/** Whether somebody can sign in. The others can't see or answer anything yet. */
export const canSignIn = (profile: SmallProfile) => isCounted(profile) && !profile.isCreated && !profile.isInvited

/** Whether somebody can still register. The code of an account that is closed opens nothing. */
export const canRegister = ({ enabled, isCreated, isInvited }: SmallProfile) =>
  enabled !== false && (isCreated || isInvited)
export const countUnregistered = (people: { smallProfile?: SmallProfile }[]) =>
  people.filter(({ smallProfile }) => smallProfile && canRegister(smallProfile)).length

/** What is shown of a user, in the language in use. */
export function smallProfileOf(user: User): SmallProfile {
  const { id, firstname, lastname, alias, state, lastModified } = user
  const myId = UserService.getUserId()
  const deleted = state === 'DELETED'
  const invited = state === 'INVITED'
  const name = (short?: boolean) => isolated(shortName(generateUserDisplayName(firstname, lastname, alias, short)))
  return {
    userId: id,
    invitedByMe: Boolean(user.invitedBy) && user.invitedBy === myId,
    userDisplayName: deleted ? t('common.label.deleted_user_name') : name(),
    userDisplayNameShort: deleted ? undefined : name(true),
    userSortName: sortNameOf(user),
    enabled: user.enabled,
    deleted,
    isConfirmed: state === 'CONFIRMED',
    isCreated: invited && !user.invitationSent,
    isInvited: invited && user.invitationSent,
    userPhoneNumberIsKnown: user.mobilePhoneNumberExists,
    userEmailAddressIsKnown: user.emailExists,
    // The server has no picture any more, but the browser may still hold it.
    profileAvatarImageUrl: deleted ? undefined : ImageUrlService.profileAvatar(id, lastModified),
    profilePreviewImageUrl: id === myId ? ImageUrlService.profilePreview(id, lastModified) : undefined,
  }
}
