import { NavigationService } from '@/navigation/NavigationService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import type { NotificationHistoryEntry } from '@/shell/Badge'
import { SideMenuService } from '@/ui/menu/SideMenuService'
import { NotificationListService } from './NotificationListService'
import { subjects } from '@/shell/subjects'
import { descriptionOf, isAboutEvent } from './notificationText'
import { postIdOf } from './postNames'
import { reportFailure } from '@/ui/modal/reportFailure'

function openGroupCause({ topId, type, id }: NotificationHistoryEntry) {
  if (isAboutEvent({ type })) return subjects.event?.showDetails(topId, id)
  if (type.startsWith('galleryDocument')) NavigationService.navigateToGroupDocumentsTab(topId)
  else NavigationService.navigateToGroup(topId)
  SideMenuService.closeSideMenus()
  return undefined
}

async function openPost(entry: NotificationHistoryEntry) {
  const postId = postIdOf(entry)
  if (!postId) return zvRemoteLogger.error(`NotificationListService: No post in an entry of channel ${entry.topId}`)
  await subjects.channel?.showArticle(entry.topId, postId, entry.type === 'articleCommentNew')
  if (!entry.seen) await NotificationListService.refresh()
}

function openForm({ topId, id }: NotificationHistoryEntry) {
  const { form } = subjects
  return form?.templateOf(topId) && form.showForm(topId, id)
}

const ways = {
  group: openGroupCause,
  channel: openPost,
  form: openForm,
  dispatch: () => NavigationService.navigateToMyDocuments(),
}

/** Leads to what an entry tells of. One of a kind that has no text yet leads nowhere. */
export async function navigateToNotificationCause(entry: NotificationHistoryEntry) {
  if (!descriptionOf(entry)) return
  try {
    await ways[entry.topType]?.(entry)
  } catch (error) {
    reportFailure(error, `NotificationListService: Error opening an entry of type ${entry.type}`, { tell: true })
  }
}
