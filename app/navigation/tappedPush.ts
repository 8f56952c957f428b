import type { PushMessage } from '@/shell/events'
import { router } from '@/shell/router'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { Id } from '@/shell/records'
import { userServices } from '@/shell/subjects'
import { toArea, toGroup, toPost } from './moves'
import { openForm } from './openForm'
import { reportFailure } from '@/ui/modal/reportFailure'

interface Target extends PushMessage {
  type?: string
  groupId?: Id
  eventId?: Id
  memberId?: Id
  galleryId?: Id
  channelId?: Id
  articleId?: Id
  formId?: Id
  formTemplateId?: Id
  dispatchMappingId?: Id
}

/** Opens what the notification is about: the most precise place that it names and that can still be there. */
function open(push: Target): unknown {
  const { type, groupId, eventId, memberId, galleryId, channelId, articleId, formId, formTemplateId } = push
  if (groupId) {
    if (eventId && type !== 'EVENT_DELETED') return toGroup({}, 'toEvent', groupId, eventId)
    if (memberId && type !== 'GROUP_MEMBER_REMOVED') return toGroup({}, 'toMembers', groupId)
    if (galleryId && type === 'MESSAGE_DOCUMENT') return toGroup({}, 'toDocuments', groupId)
    return toGroup({}, 'toDefaultTab', groupId)
  }
  if (channelId) return toPost(channelId, articleId, type === 'CHANNEL_ARTICLE_COMMENT')
  if (formId) return openForm(formId)
  if (formTemplateId) return toArea('formTemplate', { id: formTemplateId })
  return push.dispatchMappingId && toArea('myDocuments')
}

/** The link that opens what a notification is about. */
export const linkToPush = (data: Record<string, string | undefined>) =>
  router.resolve({ path: '/external/notification', query: data }).fullPath

export async function openTappedPush(push: PushMessage) {
  try {
    await userServices.started
    await open(push)
  } catch (error) {
    reportFailure(error, 'NavigationService: Error opening what a notification is about', { tell: true })
  } finally {
    // Also when nothing has changed on screen: other places' news would never count as seen again.
    ZvUpdateService.setSwitchingVerySoonToAnotherEntity()
  }
}
