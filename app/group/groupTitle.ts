import { UserCacheService } from '@/user/data/UserCacheService'
import { differenceOf } from '@/user/differenceOf'
import type { GroupWrapper } from './GroupWrapper'

/** What tells a chat with somebody from one with another person of the same name. */
export const differenceOfChat = ({ otherPersonUserId = '' }: GroupWrapper) =>
  differenceOf(UserCacheService.findKnownUser(otherPersonUserId)?.smallProfile)

/** The name of a group or chat where it stands among others: "Müller, Olga · Berlin" when there are two of them. */
export const titleOf = (wrapper: GroupWrapper) =>
  [wrapper.displayName, differenceOfChat(wrapper)].filter(Boolean).join(' · ')
