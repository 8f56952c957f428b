import type { SmallProfile } from '@/user/data/User'
import type { Id } from '@/shell/records'
import { fromRight } from '@/shell/languages/isolated'
import { t } from '@/shell/languages/texts'
import type { GroupWrapper } from '../GroupWrapper'

export interface Member {
  userId: Id
  smallProfile: SmallProfile
}

/** From the left, also when the first name is written from the right: a mark says so, or titles would turn all of it. */
const joined = ([first = '', ...others]: string[]) => {
  const last = others.pop()
  if (!last) return first
  return `${fromRight.test(first) ? '\u200E' : ''}${[first, ...others].join(', ')} & ${last}`
}

/** What a chat takes from its members: it has no name of its own. */
export function chatFieldsOf(members: Member[], myId: Id | null): Partial<GroupWrapper> {
  const others = members.filter(({ userId }) => userId !== myId)
  const avatars = others.flatMap(({ smallProfile }) => smallProfile.profileAvatarImageUrl ?? [])
  const common = {
    rapidGroupMemberCount: members.length,
    oneToOneAndMemberDeactivated: members.length === 2 && others.some(({ smallProfile }) => !smallProfile.enabled),
  }

  if (members.length > 2) {
    const names = others.map(({ smallProfile }) => smallProfile.userDisplayNameShort || smallProfile.userDisplayName)
    return {
      ...common,
      displayName: joined(names),
      displayNameWithSuffixYourself: t('common.label.names_and_you', { names: joined(names) }),
      rapidGroupAvatarImageUrls: avatars,
    }
  }

  const [other] = others
  // Somebody whom everybody else has left is alone with the own name.
  const displayName = (other ?? members[0])?.smallProfile.userDisplayName || t('common.label.deleted_user_name')
  return {
    ...common,
    displayName,
    displayNameWithSuffixYourself: displayName,
    otherPersonUserId: other?.userId,
    rapidGroupAvatarImageUrls: avatars.slice(0, 1),
  }
}
