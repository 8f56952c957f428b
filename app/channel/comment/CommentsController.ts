import { shallowRef, watch } from 'vue'
import { BadgeCacheService } from '@/notification/badge/BadgeCacheService'
import type { BadgeEntry } from '@/shell/Badge'
import { appEvents } from '@/shell/events'
import { newestOnly } from '@/shell/newestOnly'
import { useResumeWhileShown } from '@/shell/update/refreshWhileShown'
import type { ArticleWrapper, ChannelWrapper, CommentWrapper } from '../ChannelWrapper'
import { ChannelCacheService } from '../data/ChannelCacheService'

/** The comments of an opened post, which follow what others write. */
export function useCommentsController(
  channelWrapper: ChannelWrapper,
  articleWrapper: ArticleWrapper,
  loaded: () => void,
) {
  const comments = shallowRef<CommentWrapper[]>([])
  const state = shallowRef<'loading' | 'loaded' | 'failed'>('loading')
  /** Counts what the user has written and deleted: an answer that was asked for before doesn't know of it. */
  let changes = 0

  const isHere = ({ parentId }: BadgeEntry) => parentId === articleWrapper.article.id
  const counted = () => (channelWrapper.badges?.articleCommentNewList ?? []).filter(isHere)
  /** The new comments: those that the channel counts, and those that it counted until its screen was opened. */
  const newComments = () => [
    ...(BadgeCacheService.getLastCommentBadgesBeforeReset() ?? []).filter(isHere),
    ...counted(),
  ]
  const request = newestOnly((news: BadgeEntry[]) =>
    ChannelCacheService.loadArticleComments(channelWrapper, articleWrapper, news, comments.value),
  )

  async function load(news = newComments()): Promise<void> {
    const before = changes
    if (state.value === 'failed') state.value = 'loading'
    try {
      const answer = await request(news)
      if (!answer) return
      if (before !== changes) return await load(news)
      comments.value = answer
      state.value = 'loaded'
      loaded()
    } catch {
      state.value = 'failed' // logged there
    }
  }

  function read() {
    ChannelCacheService.clearArticleBadges(articleWrapper)
    BadgeCacheService.resetBadgeChannelArticleNewForOneArticle(channelWrapper, articleWrapper)
  }
  appEvents.use('badges:channels', ({ rose }) => {
    if (!rose('articleCommentNewList')) return
    void load()
    read()
  })
  // Badges tell only those who follow the post: the others hear of a comment when the post itself has been loaded anew. One
  // that was taken out while another came leaves their number as it was.
  watch([() => articleWrapper.article.countComments, () => articleWrapper.article.lastModified], () => void load())
  useResumeWhileShown(`comments/${articleWrapper.article.id}`, () => {
    if (state.value === 'failed') void load()
    if (counted().length) read()
  })
  void load()

  function add(comment: CommentWrapper) {
    changes++
    const { commentId } = comment.comment
    // After a lost answer the list can have the comment already.
    comments.value = [...comments.value.filter((other) => other.comment.commentId !== commentId), comment]
  }
  /** How many the user has sent from here. */
  const countSent = shallowRef(0)
  appEvents.use('channel:comment-sent', ({ articleId, comment }) => {
    if (articleId !== articleWrapper.article.id) return
    add(comment)
    countSent.value++
  })

  return {
    comments,
    state,
    countSent,
    load: () => load(),
    add,
    remove(comment: CommentWrapper) {
      changes++
      comments.value = comments.value.filter(({ comment: { commentId } }) => commentId !== comment.comment.commentId)
    },
  }
}
