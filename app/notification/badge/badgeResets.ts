/** Tells the server what the user has seen. Nothing counts as seen while the app isn't in front. */
import type { Id } from '@/shell/records'
import { appEvents, type AppEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { watchSession } from '@/shell/session/sameSession'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import {
  newsSums,
  otherNews,
  type BadgedChannel,
  type BadgedWrapper,
  type BadgeEntry,
  type BadgeKey,
  type ChannelBadgeSummary,
  type OtherTop,
} from '@/shell/Badge'
import { BadgeDataService } from './BadgeDataService'
import { channelKind, formKind, groupKind, type BadgeKind } from './badgeKinds'
import * as badgeLoading from './badgeLoading'
import * as badgeMerge from './badgeMerge'
import type { NotificationKind } from './badgeEvents'
import { entriesOf } from './badgeRules'
import { resetLists } from './resetLists'

/** The new comments that the last reset has taken away: the article that opens next still marks them. */
let seenComments: BadgeEntry[] | undefined

const entriesIn = <Wrapper extends BadgedWrapper>({ wrappers, held }: BadgeKind<Wrapper>) =>
  wrappers()
    .map(held)
    .flatMap((badges = {}) => Object.keys(badges).flatMap((key) => entriesOf(badges, key as BadgeKey)))

/** What is new about one thing, as a text to compare. */
const newsAbout = (thing?: Id) =>
  JSON.stringify(
    [groupKind, channelKind, formKind]
      .flatMap((kind) => entriesIn(kind as BadgeKind<BadgedWrapper>))
      .filter(({ id, parentId }) => thing && (id === thing || parentId === thing)),
  )

/** Things that were seen without a line, by their paths, with what was new about them then. */
const untold = new Map<string, string>()

/** The line is back: the server hears of them now, unless there is more to see by then. */
function tellAgain() {
  const all = [...untold]
  untold.clear()
  for (const [path, news] of all) {
    const parts = path.split('/')
    if (newsAbout(parts[3]) === news) void resetOne(...parts)
  }
}

/** The user has seen one thing: the server takes it out of all lists, and we load what is left. */
async function resetOne(...path: string[]) {
  const isOver = watchSession()
  const news = newsAbout(path[3])
  try {
    await BadgeDataService.reset(path)
  } catch (error) {
    if (!isOver() && news !== '[]' && ServerErrorService.unanswered(error)) untold.set(path.join('/'), news)
    return badgeLoading.report(`Error reset badges of ${path.join('/')}`, error)
  }
  await badgeLoading.loadAnew()
}

const clearNotifications = (kind: NotificationKind, id?: Id, subId?: Id) =>
  appEvents.send('badges:seen', { kind, id, subId })
/**
 * Clears the device's notifications, unless the app isn't in front: its lists fill then, too, and what the device tells
 * of is still to be seen.
 */
const clearIfInFront: typeof clearNotifications = (...about) =>
  void (ZvUpdateService.isPaused() || clearNotifications(...about))

const resetOf =
  <Wrapper extends BadgedWrapper>(
    kind: BadgeKind<Wrapper>,
    keys: readonly BadgeKey[],
    notifications: NotificationKind,
  ) =>
  (wrapper: Wrapper | undefined, force?: boolean) => {
    void resetLists(kind, wrapper, keys, force)
    if (wrapper) clearIfInFront(notifications, kind.idOf(wrapper))
  }

const { group, channel, form } = newsSums
const resetComments = resetOf(channelKind, channel.articleCommentSum, 'channel-article')

/** Clears all news of one subject in `otherNews`. */
export function resetOtherBadges(top: OtherTop) {
  if (ZvUpdateService.isPaused()) return
  clearNotifications(`${top}-entry`)
  void resetOne(...otherNews[top].path)
}

function documentRead({ type, refId, secondLevelKey, thirdLevelKey, galleryId, currentUserRead }: DocumentChange) {
  if (!currentUserRead) return
  if (!type && refId && galleryId) {
    clearNotifications('group-gallery', refId, galleryId)
    void resetOne('group', refId, 'document', galleryId)
  }
  if (type === 'dispatch_mapping' && secondLevelKey && thirdLevelKey) {
    clearNotifications('dispatch-entry', secondLevelKey, thirdLevelKey)
    if (!ZvUpdateService.isPaused()) void resetOne('dispatch', 'mapping', secondLevelKey, 'entry', thirdLevelKey)
  }
}
type DocumentChange = AppEvents['update:document-updated']

/** Follows what the user reads in documents. */
export function startResets() {
  appEvents.on('update:document-updated', documentRead)
  appEvents.on('badges:loaded', tellAgain)
}
export function forgetSeen() {
  seenComments = undefined
  untold.clear()
}

export const resetBadgeMessageNew = resetOf(groupKind, group.messageSum, 'group-message')
export const resetBadgeMember = resetOf(groupKind, group.memberSum, 'group-member')
export const resetBadgeEvent = resetOf(groupKind, group.eventSum, 'group-event')
export const resetBadgeGalleryDocument = resetOf(groupKind, group.galleryDocumentSum, 'group-gallery')
export const resetBadgeChannelArticleNew = resetOf(channelKind, channel.articleSum, 'channel-article')

export function resetBadgeChannelArticleCommentNew(channelWrapper: BadgedChannel | undefined, force?: boolean) {
  const badges = channelWrapper?.badges as ChannelBadgeSummary | undefined
  seenComments = badges?.articleCommentNewList ?? []
  resetComments(channelWrapper, force)
}

export const resetBadgeChannelArticleReactionNew = resetOf(channelKind, channel.articleReactionSum, 'channel-article')
export const getLastCommentBadgesBeforeReset = () => seenComments
export const resetBadgeFormAssignment = resetOf(formKind, form.formAssignmentSum, 'form-instance')
export const resetBadgeFormConfirm = resetOf(formKind, form.formConfirmSum, 'form-instance')
export const resetBadgeFormCancel = resetOf(formKind, form.formCancelSum, 'form-instance')

export function resetBadgeGroupEventBadgeForOneEvent(groupId: Id, eventId: Id) {
  clearNotifications('group-event', groupId, eventId)
  void resetOne('group', groupId, 'event', eventId)
}

export function resetBadgeChannelArticleNewForOneArticle(
  channelWrapper: BadgedChannel | undefined,
  { article }: { article: { id: Id } },
) {
  seenComments = seenComments?.filter(({ parentId }) => parentId !== article.id) ?? []
  if (!channelWrapper || ZvUpdateService.isPaused()) return
  const { id } = channelWrapper.channel
  clearNotifications('channel-article', id, article.id)
  void resetOne('channel', id, 'article', article.id, 'all')
}

export function resetBadgeForm(formTemplateId: Id, formId: Id) {
  if (ZvUpdateService.isPaused()) return
  clearNotifications('form-instance', formTemplateId, formId)
  void resetOne('template', formTemplateId, 'form', formId)
}

/** Marks everything as seen. Fails when the server can't do it. */
export async function resetAllBadges() {
  const isOver = watchSession()
  try {
    const badges = await BadgeDataService.resetAllBadges()
    if (isOver()) return
    badgeMerge.merge(badges)
    badgeLoading.replaceRunning()
  } catch (error) {
    if (!ServerErrorService.handleError(error))
      zvRemoteLogger.error('BadgeCacheService: Error resetting all badges', error)
    throw error
  }
}
