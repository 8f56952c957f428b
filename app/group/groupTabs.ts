/*
 * Turns a group wrapper into the five tabs above a group, in display order, each with its route
 * state, icon, translated title and badge. It keeps no state, so a changed wrapper needs a new
 * call.
 */
import {
  mdiCalendarOutline,
  mdiAccountGroupOutline,
  mdiEmailOutline,
  mdiFileMultipleOutline,
  mdiForumOutline,
  mdiImageOutline,
} from '@quasar/extras/mdi-v7'
import { t } from '@/shell/languages/texts'
import type { GroupWrapper } from './GroupWrapper'

export interface GroupTab {
  state: `home.main.group.${string}`
  icon: string
  title: string
  /** What is new there. */
  badge?: number | string
}

/** The tabs over a group or chat, with what is new in each. */
export function tabsOf({ group, badges, ...wrapper }: GroupWrapper): GroupTab[] {
  // Decides both icon and title of the first tab; without options it counts as a chat.
  const onlyOwnersWrite = group.options?.messageCreateByOwnerOnly
  // A count goes before the '!': two new events show 2 even if an answer is due, while 0 or no
  // count shows '!' then, and otherwise nothing. Documents follow the same order.
  const hasToAnswer = wrapper.userHasToVote || wrapper.userHasToRSVP
  return [
    {
      state: 'home.main.group.messages',
      icon: onlyOwnersWrite ? mdiEmailOutline : mdiForumOutline,
      title: t(`common.tabs.label.${onlyOwnersWrite ? 'messages' : 'chat'}`),
      badge: badges?.messageSum,
    },
    {
      state: 'home.main.group.events',
      icon: mdiCalendarOutline,
      title: t('common.tabs.label.events'),
      badge: badges?.eventSum || (hasToAnswer ? '!' : undefined),
    },
    {
      state: 'home.main.group.gallery',
      icon: mdiImageOutline,
      title: t('common.tabs.label.images'),
      badge: badges?.gallerySum,
    },
    {
      state: 'home.main.group.documents',
      icon: mdiFileMultipleOutline,
      title: t('common.tabs.label.documents'),
      badge: badges?.galleryDocumentSum || (wrapper.hasUnreadAndImportantDocument ? '!' : undefined),
    },
    {
      state: 'home.main.group.members',
      icon: mdiAccountGroupOutline,
      title: t('common.tabs.label.members'),
      badge: badges?.memberSum,
    },
  ]
}
