import { showFailedAnswer } from '@/document/upload/uploadFailures'
import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import type { Iso } from '@/shell/records'
import { router } from '@/shell/router'
import { sameSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import { NOTHING_WRITTEN, tellIfImpossible } from '@/ui/modal/tellIfImpossible'
import { withSpinner } from '@/ui/modal/withSpinner'
import { shortName } from '@/ui/utilities/shortened'
import type { ArticleWrapper, ChannelWrapper } from '../ChannelWrapper'
import { isWaiting } from './articleDocuments'
import { dropIfGone } from './articleGone'
import { fileArticle, removeArticle } from './articleLists'
import * as articlePages from './articlePages'
import { failureKeys } from './articleTexts'
import type { Article } from './Channel'
import { hasStill } from './channelCache'
import { isWriter, mayWrite } from './channelRules'
import { ContentDataService } from './ContentDataService'
import { newestPosts } from './newestPosts'
import { postSending, type PostToSend } from './postSending'
import { findUnsent, unsentPosts, type UnsentPost } from './unsentPosts'

export interface SavedArticle {
  /** All that was asked for is done, or follows by itself. Else the user has been told. */
  done: boolean
  /** The server's record, when there is one: the next attempt goes on from it. */
  articleWrapper?: ArticleWrapper
  /** The picture is still to be saved. */
  imageFailed?: boolean
  /** It has come out meanwhile and stays so: its new date comes too late. */
  publishedAt?: Iso
}

const failed = (error: unknown, name: 'save' | 'delete') =>
  reportFailure(error, `ChannelCacheService: Error, ${name} post`, { tell: failureKeys(`${name}_post_error`) })

/** Whether the user may still write a new post, or change this one: where everybody writes, they do so in their own. */
const mayStillWrite = (wrapper: ChannelWrapper, { id, authorUserId }: Article) =>
  hasStill(id && authorUserId !== UserService.getUserId() ? isWriter : mayWrite, wrapper)

/** Tells why a post that the server has in part isn't all there. */
async function tellRest(error: unknown, channelWrapper: ChannelWrapper, { image, publishes, article }: UnsentPost) {
  if (image) {
    zvRemoteLogger.error(`ChannelCacheService: Error uploading the picture of post ${article.id}`, error)
    await showFailedAnswer(ServerErrorService.getStatusCode(error), image.filename)
    return NotificationFactory.warning(t('channel.notification.message.saved_without_image'))
  }
  if (dropIfGone(error, channelWrapper, article.id)) return
  if (await tellIfImpossible(error, () => hasStill(mayWrite, channelWrapper), NOTHING_WRITTEN)) return
  const tell = !publishes || failureKeys('publish_post_error')
  reportFailure(error, 'ChannelCacheService: Error publishing a post', { tell })
}

/** One that isn't out waits for its date. */
const tellPublished = ({ article }: ArticleWrapper) =>
  NotificationFactory.success(article.published ? t('common.notification.publish_success') : undefined)

function tellSaved({ channel, name }: ChannelWrapper, { article }: Pick<PostToSend, 'article'>) {
  const isInSight = article.id || router.currentRoute.value.params.channelId === channel.id
  if (isInSight) return NotificationFactory.success(t('common.notification.save_success'))
  // Who has written a draft on the start page doesn't see it there.
  const text = t('channel.notification.message.draft_saved', { channelName: shortName(name) })
  return NotificationFactory.successWithLongShowTime(text)
}

/**
 * Saves a post, and brings it out if that is wanted. Only a record that can't be saved fails: a second try must not make a second
 * post.
 */
export async function saveArticle(
  channelWrapper: ChannelWrapper,
  post: Omit<PostToSend, 'channelId'>,
  noteStored?: (isStored: boolean) => void,
): Promise<SavedArticle> {
  const { publishes } = post
  const send = () => postSending.send({ ...post, channelId: channelWrapper.channel.id }, noteStored)
  const progress = t(`common.notification.${publishes ? 'publish' : 'save'}_progress`)
  const { articleWrapper, error, left } = await withSpinner(send, progress)
  if (!left) {
    if (articleWrapper && publishes) tellPublished(articleWrapper)
    else if (articleWrapper) tellSaved(channelWrapper, post)
    return { done: true, articleWrapper }
  }
  if (!left.isSaved) {
    const isFileRefused = Object.values(left.documents ?? {}).some((files) => files.some(isWaiting)) // the user has been told
    if (!isFileRefused && !(await tellIfImpossible(error, () => mayStillWrite(channelWrapper, left.article))))
      failed(error, 'save')
    throw error
  }
  const known = fileArticle(channelWrapper, left.article)
  await tellRest(error, channelWrapper, left)
  return { done: false, articleWrapper: known, imageFailed: Boolean(left.image) }
}

export async function deleteArticle(channelWrapper: ChannelWrapper, { article }: ArticleWrapper) {
  const { id, channelId } = article
  try {
    const remove = () => sameSession(ContentDataService.deleteArticle(channelId, id))
    await withSpinner(remove, t('common.notification.delete_progress'))
  } catch (error) {
    if (dropIfGone(error, channelWrapper, id)) return
    if (!(await tellIfImpossible(error, () => mayStillWrite(channelWrapper, article), NOTHING_WRITTEN)))
      failed(error, 'delete')
    throw error
  }
  NotificationFactory.success(t('common.notification.delete_success'))
  removeArticle(channelWrapper, id)
  const unsent = findUnsent(article)
  if (unsent) unsentPosts.remove(unsent)
  appEvents.send('update:article-deleted', { channelWrapper })
  void articlePages.followChange(channelWrapper)
  void newestPosts.refresh()
}
