import { watch } from 'vue'
import { NavigationService } from '@/navigation/NavigationService'
import { InAppNotificationService, type Place } from '../InAppNotificationService'
import { appEvents, type AppEvents } from '@/shell/events'
import { t, type KeyUnder } from '@/shell/languages/texts'
import { newsOf } from '@/shell/News'
import type { Id } from '@/shell/records'
import { isBeingNamed, type GroupWrapper } from '@/group/GroupWrapper'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { placeOf } from '@/group/news'
import type { BadgeChange } from '@/shell/Badge'
import { UserNotificationDataService as Data } from '@/user/data/UserNotificationDataService'

/** In milliseconds after the start: what has come while the app was closed is no news. */
const LISTEN_AFTER = 5000

function tell(place: Place, text: string, clickAction: () => void) {
  void InAppNotificationService.sendWebappNotification(text, clickAction, place)
  InAppNotificationService.showInAppNotification(text, clickAction, place)
}

/** Whether the user has switched off a kind of push notifications. */
const isOff = async <Switches>(loading: Promise<{ data: Switches }>, name: keyof Switches) =>
  (await loading.catch(() => undefined))?.data[name] === false

/** The most important news of a group, and where it leads. */
function groupNewsOf(
  rose: BadgeChange['rose'],
  isChat: boolean,
): { key: KeyUnder<'in-app-notification'>; open(groupId: Id): unknown } | undefined {
  if (rose('newGroup') && !(isChat && rose('messageSum')))
    return { key: isChat ? 'new_rapid_group' : 'new_group', open: NavigationService.navigateToGroup }
  if (rose('messageSum'))
    return {
      key: isChat ? 'new_message_in_rapid_group' : 'new_message_in_group',
      open: NavigationService.navigateToGroup,
    }
  const place = isChat ? 'chat' : 'group'
  if (rose('galleryDocumentSum'))
    return { key: `document_to_open_in_${place}`, open: NavigationService.navigateToGroupDocumentsTab }
  if (rose('memberNewList')) return { key: 'new_member_in_group', open: NavigationService.navigateToGroupMembersTab }
  if (rose('memberAdminNewList'))
    return { key: 'new_admin_in_group', open: NavigationService.navigateToGroupMembersTab }
  const isReminder = rose('eventRemindedList')
  if (!isReminder && !rose('eventSum')) return undefined
  const what = isReminder ? 'event_reminder' : 'new_event_changes'
  return { key: `${what}_in_${place}`, open: NavigationService.navigateToGroupEventTab }
}

function groupChanged({ topId: id, rose }: BadgeChange) {
  const wrapper = GroupCacheService.getGroupWrapper(id)
  const isOnScreen = id === GroupCacheService.getGroupsMetaData().activeGroupWrapper?.group.id
  if (!wrapper || (isOnScreen && !ZvUpdateService.isPaused())) return
  const { sum = 0 } = wrapper.badges ?? {}
  const news = groupNewsOf(rose, wrapper.group.rapid)
  if (!news) return
  const isMuted = () => isOff(Data.getGroupNotificationSettings(id), 'pushEnabled')
  whenNamed(wrapper, () =>
    tell({ about: id, sum, isMuted }, t(`in-app-notification.${news.key}`, placeOf(id)), () => news.open(id)),
  )
}

/** Waits for the name of a new chat, which follows when its members are there. */
function whenNamed(wrapper: GroupWrapper, use: () => void) {
  const isNamed = () => !isBeingNamed(wrapper)
  if (isNamed()) use()
  else watch(isNamed, use, { once: true })
}

function tellNews({ topId, keys, sum }: AppEvents['badges:news']) {
  for (const key of keys) {
    const news = newsOf(key)
    const notice = news?.notice?.(key, topId)
    const isMuted = async () => Boolean(news?.push) && isOff(Data.getGlobalNotificationSettings(), news!.push!)
    if (notice) tell({ about: topId, sum, isMuted }, notice.text, notice.open)
  }
}

function listen() {
  appEvents.on('badges:seen', ({ kind, id = kind }) => InAppNotificationService.withdraw(id))
  appEvents.on('badges:groups', groupChanged)
  appEvents.on('badges:none', (id) => InAppNotificationService.withdraw(id))
  appEvents.on('badges:news', tellNews)
}

/** Tells of new things in groups, chats and channels that aren't on screen, of forms and of new personal documents. */
export const badgeNotices = { start: () => void setTimeout(listen, LISTEN_AFTER) }
