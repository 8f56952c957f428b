import { appBadge } from '@/device/appBadge'
import { devicePush, type PushData } from '@/device/push'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import * as afterSignIn from '@/navigation/afterSignIn'
import { linkToPush } from '@/navigation/tappedPush'
import { appEvents, type AppEvents } from '@/shell/events'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import { subjects } from '@/shell/subjects'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { ModalPresenterService } from '@/ui/modal/ModalPresenterService'
import type { NotificationKind } from '../badge/badgeEvents'
import * as pushRegistration from './pushRegistration'

/** The type of a notification that only wakes the app. */
const SILENT = 'USER_BADGE_UPDATE'

/** Which fields of a notification name what it is about, and the part of that. Not all news come by notifications. */
const fields: Partial<Record<NotificationKind, [id: string, subId: string]>> = {
  'group-message': ['groupId', 'messageId'],
  'group-member': ['groupId', 'memberId'],
  'group-event': ['groupId', 'eventId'],
  'group-gallery': ['groupId', 'galleryId'],
  'channel-article': ['channelId', 'articleId'],
  'form-instance': ['formTemplateId', 'formId'],
  'dispatch-entry': ['dispatchMappingId', 'dispatchMappingEntryId'],
}

function isAbout({ kind, id, subId }: AppEvents['badges:seen'], data: PushData) {
  const named = fields[kind]
  if (!named) return false
  const [idField, subIdField] = named
  if (!data[idField] || (id && data[idField] !== id) || (subId && data[subIdField] !== subId)) return false
  // Everything in a group names the group; a message about a file is the file's.
  return idField !== 'groupId' || Boolean(data[subIdField] && !(kind === 'group-message' && data.galleryId))
}

/**
 * Finds the chats and channels in which nothing is new any more: their user has read that on another device. Only those that
 * have just got their numbers count: a hidden chat that comes back with a message gets its own later.
 */
function findRead() {
  const groups = GroupCacheService.getGroupWrappers()
    .filter(({ badges }) => badges?.messageSum === 0 && !badges.galleryDocumentSum)
    .map(({ group }) => group.id)
  const channels = (subjects.channel?.badges.wrappers() ?? [])
    .filter(({ badges }) => badges?.sum === 0)
    .map(({ channel }) => channel.id)
  return ({ groupId, messageId, channelId, articleId }: PushData) =>
    Boolean(
      (groupId && messageId && groups.includes(groupId)) || (channelId && articleId && channels.includes(channelId)),
    )
}

function messageFrom(data: PushData) {
  const { groupId, badgeCount } = data
  const groupWrapperPromise = groupId ? GroupCacheService.getOrLoadGroupWrapper(groupId) : Promise.resolve()
  groupWrapperPromise.catch(() => undefined) // not everybody waits for the group
  return { ...data, groupWrapperPromise, count: badgeCount === undefined ? undefined : Number(badgeCount) }
}

let deliveries = 0

const staysHere = () => ZvUpdateService.setSwitchingVerySoonToAnotherEntity()

/** Gives the app what has come, at a cold start as soon as the first screen stands. */
function deliver(data: PushData, isTapped: boolean) {
  if (data.type === SILENT) return
  const target = data.groupId ?? data.channelId ?? data.formId ?? data.formTemplateId
  if (isTapped) ZvUpdateService.setSwitchingVerySoonToAnotherEntity(target)
  ZvUpdateService.afterStartup(`push-notification-${++deliveries}`, () => {
    // Somebody whose session has ended, or ends just now, finds the news after the next sign-in.
    const wantsNews = () => afterSignIn.wantsNews(linkToPush(data))
    if (!UserService.signedIn()) {
      if (isTapped) wantsNews()
      return staysHere()
    }
    const message = messageFrom(data)
    const open = () => {
      wantsNews()
      appEvents.send('push-notification:clicked', message)
    }
    if (isTapped) ModalPresenterService.leaveFor(open, staysHere)
    else appEvents.send('push-notification:new', message)
    if (message.count !== undefined) appBadge.set(message.count)
  })
}

const logClearing = (error: unknown) => zvRemoteLogger.error('PushNotificationService: Error clearing', error)

async function start() {
  try {
    await devicePush.listen({
      registered: pushRegistration.take,
      failed: (reason) => zvRemoteLogger.error(`PushNotificationService: No registration: ${reason}`),
      received: (data) => deliver(data, false),
      tapped: (data) => deliver(data, true),
    })
  } catch (error) {
    return zvRemoteLogger.info(`PushNotificationService: No push notifications here: ${String(error)}`)
  }
  pushRegistration.start()
  appEvents.on('badges:seen', (seen) => void devicePush.clear((data) => isAbout(seen, data)).catch(logClearing))
  // What comes behind another app can be newer than the answer.
  appEvents.on('badges:loaded', () => {
    if (!ZvUpdateService.isPaused()) devicePush.clear(findRead()).catch(logClearing)
  })
  appEvents.on('badges:new-badges', ({ allBadgeCount }) => {
    if (!allBadgeCount) devicePush.clearAll().catch(logClearing)
  })
}

/** Push notifications of the installed app: from the device to the app's events, and out of sight once seen. */
export const PushNotificationService = { start }
