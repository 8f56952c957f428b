import type { Id } from '@/shell/records'
import type { BadgedChannel, BadgedFormTemplate } from '@/shell/Badge'
import type { BadgeSums } from './badgeRules'

/** A cache whose records carry badges. */
interface BadgeSource<Wrapper> {
  wrappers(): Wrapper[]
  /** The badges of some wrappers are different: they are to be stored. */
  wrappersChanged(): void
}

export type NotificationKind =
  | 'group-message'
  | 'group-member'
  | 'group-event'
  | 'group-gallery'
  | 'channel-article'
  | 'form-instance'
  | 'dispatch-entry'

/** What badges need of caches and services that build on them. Each registers when it starts; until then it has nothing. */
export const badgeSources: {
  channels?: BadgeSource<BadgedChannel> & { getBadgeCountSum(): number }
  forms?: BadgeSource<BadgedFormTemplate> & { getBadgeCountSum(): NonNullable<BadgeSums['forms']> }
  /** Takes the device's notifications of what was seen away. */
  clearNotifications?(kind: NotificationKind, id?: Id, subId?: Id): void
} = {}
