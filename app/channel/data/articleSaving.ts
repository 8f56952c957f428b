import { pictureOf, type DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import { UploadService } from '@/document/upload/UploadService'
import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { sameSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { ImageUrlService } from '@/tenant/ImageUrlService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import { NOTHING_WRITTEN, tellIfImpossible } from '@/ui/modal/tellIfImpossible'
import { withSpinner } from '@/ui/modal/withSpinner'
import type { ArticleWrapper, ChannelWrapper } from '../ChannelWrapper'
import { dropIfGone } from './articleGone'
import { fileArticle, removeArticle } from './articleLists'
import { articlePages } from './articlePages'
import { failureKeys } from './articleTexts'
import type { Article } from './Channel'
import { channelLoading } from './channelLoading'
import { isWriter, mayWrite } from './channelRules'
import { ContentDataService } from './ContentDataService'
import { newestPosts } from './newestPosts'

interface SavedArticle {
  /** The server's record: the next attempt updates it. */
  articleWrapper: ArticleWrapper
  /** The text is saved, the picture isn't; the user has been told. */
  imageFailed?: boolean
}

const failed = (error: unknown, name: 'save' | 'delete') =>
  reportFailure(error, `ChannelCacheService: Error, ${name} post`, { tell: failureKeys(`${name}_post_error`) })

/** Whether the user may still write a new post, or change this one: where everybody writes, they do so in their own. */
const mayStillWrite = (wrapper: ChannelWrapper, { id, authorUserId }: Article) =>
  channelLoading.hasStill(id && authorUserId !== UserService.getUserId() ? isWriter : mayWrite, wrapper)

/** True when the post has its teaser picture now; else the user has read why not. */
async function uploadImage({ id, channelId }: Article, image: DocumentForUploadResult) {
  const url = ImageUrlService.channelArticlePreviewUpload(channelId, id)
  try {
    await UploadService.uploadImage(url, pictureOf(image), image)
    return true
  } catch (error) {
    zvRemoteLogger.error(`ChannelCacheService: Error uploading the picture of post ${id}`, error)
    return false
  }
}

/** Saves the record, then the picture. Only a record that can't be saved fails: a second try must not make a second post. */
async function save(
  wrapper: ChannelWrapper,
  edited: Article,
  send: typeof ContentDataService.updateArticle,
  image?: DocumentForUploadResult,
): Promise<SavedArticle> {
  const saved = await withSpinner(async () => {
    try {
      const article = await sameSession(send(wrapper.channel.id, edited))
      return { article, imageFailed: image && !(await uploadImage(article, image)) }
    } catch (error) {
      if (!(await tellIfImpossible(error, () => mayStillWrite(wrapper, edited)))) failed(error, 'save')
      throw error
    }
  }, t('common.notification.save_progress'))
  const articleWrapper = fileArticle(wrapper, saved.article)
  if (!saved.imageFailed) {
    NotificationFactory.success(t('common.notification.save_success'))
    return { articleWrapper }
  }
  NotificationFactory.warning(t('channel.notification.message.saved_without_image'))
  return { articleWrapper, imageFailed: true }
}

const createArticle = (wrapper: ChannelWrapper, article: Article, image?: DocumentForUploadResult) => {
  const publishTimezone = Intl.DateTimeFormat().resolvedOptions().timeZone
  const record = { ...article, imageUpdated: Boolean(image), publishTimezone }
  return save(wrapper, record, ContentDataService.createArticle, image)
}

async function updateArticle(
  wrapper: ChannelWrapper,
  article: Article,
  image?: DocumentForUploadResult,
  imageDeleted = false,
) {
  const { channel } = wrapper
  const record = { ...article, imageUpdated: Boolean(image), imageDeleted }
  const saved = await save(wrapper, record, ContentDataService.updateArticle, image)
  // The public area only takes the new texts when it is told again. Somebody else can have taken the post out of it meanwhile.
  const { article: now } = saved.articleWrapper
  if (now.publicEnabled)
    await sameSession(ContentDataService.makeArticlePublic(channel.id, now.id, true, now)).then(
      (answer) => fileArticle(wrapper, answer),
      (error) => {
        if (ServerErrorService.changedSince(error)) return
        reportFailure(error, 'ChannelCacheService: Error releasing a changed post again', { tell: true })
      },
    )
  appEvents.send('update:article-changed')
  void newestPosts.refresh()
  return saved
}

async function deleteArticle(channelWrapper: ChannelWrapper, { article }: ArticleWrapper) {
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
  appEvents.send('update:article-deleted', { channelWrapper })
  void articlePages.followChange(channelWrapper)
  void newestPosts.refresh()
}

export const articleSaving = { createArticle, updateArticle, deleteArticle }
