import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { ImageUrlService } from '@/tenant/ImageUrlService'
import type { SmallProfile, User } from './User'

/** Letters that don't consist of a base letter and a mark. */
const BASE_LETTERS: Record<string, string> = {
  ß: 'ss',
  æ: 'ae',
  œ: 'oe',
  ø: 'o',
  ł: 'l',
  đ: 'd',
  ð: 'd',
  þ: 'th',
  ı: 'i',
}

/** For comparing and sorting names: without case and accents. */
export const normalForm = (text: string) =>
  text
    .toLowerCase()
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/[ßæœøłđðþı]/g, (letter) => BASE_LETTERS[letter]!)

/** "Berg, Anna", in short "A Berg". */
export function generateUserDisplayName(firstname?: string, lastname?: string, alias?: string, short = false) {
  if (!firstname || !lastname) return lastname || firstname || alias || ''
  return short ? `${[...firstname][0]} ${lastname}` : `${lastname}, ${firstname}`
}

const sortNameOf = ({ firstname, lastname, alias }: User) =>
  normalForm((lastname ? lastname + (firstname ?? '') : alias) ?? '')

/** What is shown of a user, in the language in use. */
export function smallProfileOf(user: User): SmallProfile {
  const { id, firstname, lastname, alias, state, lastModified } = user
  const myId = UserService.getUserId()
  const deleted = state === 'DELETED'
  const invited = state === 'INVITED'
  return {
    userId: id,
    invitedByMe: Boolean(user.invitedBy) && user.invitedBy === myId,
    userDisplayName: deleted
      ? t('common.label.deleted_user_name')
      : generateUserDisplayName(firstname, lastname, alias),
    userDisplayNameShort: deleted ? undefined : generateUserDisplayName(firstname, lastname, alias, true),
    userSortName: sortNameOf(user),
    enabled: user.enabled,
    deleted,
    isConfirmed: state === 'CONFIRMED',
    isCreated: invited && !user.invitationSent,
    isInvited: invited && user.invitationSent,
    userPhoneNumberIsKnown: user.mobilePhoneNumberExists,
    userEmailAddressIsKnown: user.emailExists,
    profileAvatarImageUrl: ImageUrlService.profileAvatar(id, lastModified),
    profilePreviewImageUrl: id === myId ? ImageUrlService.profilePreview(id, lastModified) : undefined,
  }
}
