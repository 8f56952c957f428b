import type { PopupUnder } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { createSavedMarks } from '@/shell/savedMarks'
import { UserService } from '@/shell/session/UserService'
import { reportFailure } from '@/ui/modal/reportFailure'
import { NOTHING_WRITTEN, tellIfImpossible } from '@/ui/modal/tellIfImpossible'
import type { ArticleWrapper, ChannelWrapper, CommentWrapper } from '../ChannelWrapper'
import { dropIfGone, dropIfGoneWithComment } from './articleGone'
import { fileArticle } from './articleLists'
import * as articlePages from './articlePages'
import { articleStore } from './articleStore'
import { failureKeys } from './articleTexts'
import type { Article, Comment } from './Channel'
import { likes } from './channelRules'
import { channelCache } from './channelCache'
import { ContentDataService } from './ContentDataService'
import { newestPosts } from './newestPosts'

/** Shows the user's like on a record, or takes it off. */
function show(find: () => Article | Comment, liked: boolean) {
  const record = find()
  const userId = UserService.getUserId()!
  const others = (record.userReactionTypesDetails?.LIKE ?? []).filter((like) => like.userId !== userId)
  record.userReactionTypes = liked ? ['LIKE'] : []
  record.userReactionTypesDetails = { LIKE: liked ? [...others, { userId }] : others }
  channelCache.changed()
}

type Place = [channelId: Id, articleId: Id, commentId?: Id]

const ownLikes = createSavedMarks({
  name: 'like',
  async send(liked: boolean, place: string) {
    const [channelId, articleId, commentId] = JSON.parse(place) as Place
    const { setArticleReaction, setCommentReaction } = ContentDataService
    if (commentId) return { comment: await setCommentReaction(channelId, articleId, commentId, 'LIKE', liked) }
    return { article: await setArticleReaction(channelId, articleId, 'LIKE', liked) }
  },
  take({ article, comment }) {
    if (comment) return takeComment.get(comment.commentId)?.(comment)
    const channelWrapper = channelCache.find(article.channelId)
    if (channelWrapper) fileArticle(channelWrapper, article)
    else articleStore.take(article) // just after signing in: a list that is on its way doesn't know the like yet
    void newestPosts.refresh()
  },
  show(liked, place) {
    const [, articleId, commentId] = JSON.parse(place) as Place
    const wrapper = !commentId && articleStore.find(articleId)
    if (wrapper) show(() => wrapper.article, liked)
  },
})
/** What shows the comments that were liked in this run. */
const takeComment = new Map<Id, (answer: Comment) => void>()

/**
 * Shows the like at once, and takes it back when the server refuses. `record` gives the one that is shown by then: an
 * answer to something else can have replaced it.
 */
async function toggle(
  place: Place,
  record: () => Article | Comment,
  failure: PopupUnder<'channel.notification'>,
  isImpossible: (error: unknown) => Promise<boolean>,
) {
  if (!UserService.getUserId()) return
  try {
    await ownLikes.toggle(JSON.stringify(place), likes(record()), (liked) => show(record, liked))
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

export const toggleArticleReaction = (channelWrapper: ChannelWrapper, wrapper: ArticleWrapper) => {
  const { id } = wrapper.article
  articleStore.order.note(id) // a list that is on its way doesn't know the like yet
  return toggle(
    [channelWrapper.channel.id, id],
    () => wrapper.article,
    'set_post_reaction_error',
    async (error) => dropIfGone(error, channelWrapper, id) || tellIfClosed(error, channelWrapper, id),
  )
}

export function toggleCommentReaction(
  channelWrapper: ChannelWrapper,
  { article }: ArticleWrapper,
  wrapper: CommentWrapper,
) {
  const { commentId } = wrapper.comment
  takeComment.set(commentId, (answer) => (wrapper.comment = answer))
  return toggle(
    [channelWrapper.channel.id, article.id, commentId],
    () => wrapper.comment,
    'set_post_comment_reaction_error',
    async (error) =>
      (await dropIfGoneWithComment(error, channelWrapper, article.id)) ||
      tellIfClosed(error, channelWrapper, article.id),
  )
}

export const startReactions = ownLikes.start
