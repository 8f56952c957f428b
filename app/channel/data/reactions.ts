import type { PopupUnder } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { createSavedMarks } from '@/shell/savedMarks'
import { UserService } from '@/shell/session/UserService'
import { reportFailure } from '@/ui/modal/reportFailure'
import { NOTHING_WRITTEN, tellIfImpossible } from '@/ui/modal/tellIfImpossible'
import type { ArticleWrapper, ChannelWrapper, CommentWrapper } from '../ChannelWrapper'
import { dropIfGone, dropIfGoneWithComment } from './articleGone'
import { fileArticle } from './articleLists'
import { articlePages } from './articlePages'
import { articleStore } from './articleStore'
import { failureKeys } from './articleTexts'
import type { Article, Comment } from './Channel'
import { likes } from './channelRules'
import { channelStore } from './channelStore'
import { ContentDataService } from './ContentDataService'
import { newestPosts } from './newestPosts'

/** Shows the user's like on a record, or takes it off. */
function show(record: Article | Comment, liked: boolean, userId: Id) {
  const others = (record.userReactionTypesDetails?.LIKE ?? []).filter((like) => like.userId !== userId)
  record.userReactionTypes = liked ? ['LIKE'] : []
  record.userReactionTypesDetails = { LIKE: liked ? [...others, { userId }] : others }
}

const ownLikes = createSavedMarks()

/**
 * Shows the like at once, and takes it back when the server refuses. `record` gives the one that is shown by then: an
 * answer to something else can have replaced it.
 */
async function toggle<T extends Article | Comment>(
  id: Id,
  record: () => T,
  send: (liked: boolean) => Promise<T>,
  take: (answer: T) => void,
  failure: PopupUnder<'channel.notification'>,
  isImpossible: (error: unknown) => Promise<boolean>,
) {
  const userId = UserService.getUserId()
  if (!userId) return
  const showLike = (liked: boolean) => {
    show(record(), liked, userId)
    channelStore.changed()
  }
  try {
    await ownLikes.toggle(id, { isOn: likes(record()), show: showLike, send, take })
  } catch (error) {
    if (await isImpossible(error)) return
    reportFailure(error, 'ChannelCacheService: Error setting a reaction', { tell: failureKeys(failure) })
  }
}

/** Tells whoever likes something under a post that takes no likes any more; it is shown without the button by then. */
const tellIfClosed = (error: unknown, channelWrapper: ChannelWrapper, articleId: Id) =>
  tellIfImpossible(
    error,
    async () => (await articlePages.loadArticle(channelWrapper, articleId)).article.reactionAllowed,
    NOTHING_WRITTEN,
  )

const toggleArticleReaction = (channelWrapper: ChannelWrapper, wrapper: ArticleWrapper) => {
  const { id } = wrapper.article
  articleStore.order.note(id) // a list that is on its way doesn't know the like yet
  return toggle(
    id,
    () => wrapper.article,
    (liked) => ContentDataService.setArticleReaction(channelWrapper.channel.id, id, 'LIKE', liked),
    (answer) => {
      fileArticle(channelWrapper, answer)
      void newestPosts.refresh()
    },
    'set_post_reaction_error',
    async (error) => dropIfGone(error, channelWrapper, id) || tellIfClosed(error, channelWrapper, id),
  )
}

function toggleCommentReaction(channelWrapper: ChannelWrapper, { article }: ArticleWrapper, wrapper: CommentWrapper) {
  const { channel } = channelWrapper
  const { commentId } = wrapper.comment
  return toggle(
    commentId,
    () => wrapper.comment,
    (liked) => ContentDataService.setCommentReaction(channel.id, article.id, commentId, 'LIKE', liked),
    (answer) => (wrapper.comment = answer),
    'set_post_comment_reaction_error',
    async (error) =>
      (await dropIfGoneWithComment(error, channelWrapper, article.id)) ||
      tellIfClosed(error, channelWrapper, article.id),
  )
}

export const reactions = { toggleArticleReaction, toggleCommentReaction }
