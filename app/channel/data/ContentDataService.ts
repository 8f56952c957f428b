/*
 * Turns calls about channels, posts and comments into HTTP requests and hands back the answers,
 * keeping no state between calls. Addresses are built in layers: `articleUrl` extends
 * `channelUrl`, which extends `url`, where the segments are encoded. Requests made in the name of
 * the signed-in user read the id from the session when they are sent. Creating a post or a comment
 * goes through `sendNew` or `sendOnce`, because a repeated creation could leave a duplicate. The
 * answer types only state what is expected; nothing here checks them.
 */
import { BaseUrl } from '@/shell/config'
import { get, post, put } from '@/shell/http/answers'
import { http } from '@/shell/http/http'
import { mayComeTwice, sendNew, sendOnce } from '@/shell/http/sendNew'
import type { PlaceOf } from '@/shell/orderOf'
import type { Dated, Id, ServerDate } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import type { Article, ArticleInfo, Channel, Comment, LatestEntry, ReactionType } from './Channel'

/** A post to be saved; the server fills in what is missing. */
export type ArticleToSend = Partial<Article>

/**
 * Encodes each segment by itself, so an id such as `a/b` becomes `a%2Fb` and stays one segment. A
 * query has to be appended to the result, since a `?` passed in here would be encoded too. No
 * slash is put between the base and the first segment.
 */
const url = (...path: string[]) => BaseUrl.content + path.map(encodeURIComponent).join('/')
const channelUrl = (...path: string[]) => url('channel', ...path)
/**
 * For example, `c1`, `a1` and `comment` end in `channel/c1/article/a1/comment`.
 */
const articleUrl = (channelId: Id, articleId: Id, ...path: string[]) =>
  channelUrl(channelId, 'article', articleId, ...path)

/**
 * A function rather than a constant, so a change of user counts from the next request on. The id
 * can be missing.
 */
const userId = () => UserService.getUserId()

/**
 * Makes one method per switch. On and off share an address, and `enabled` in the body decides;
 * `lastModified` is undefined unless the caller passes the record it has seen.
 */
const switchArticle = (name: string) => (channelId: Id, articleId: Id, enabled: boolean, seen?: Dated) =>
  put<Article>(articleUrl(channelId, articleId, name), { enabled, lastModified: seen?.lastModified })

/** The content service's calls. */
export const ContentDataService = {
  /** Loads the channels that the signed-in user may read. */
  loadChannels: () => get<Channel[]>(channelUrl('user')),
  // The entries sit under `latest`, keyed by id, so callers have to unwrap the answer first.
  listLatestArticleOrCommentForChannels: () => get<{ latest: Record<Id, LatestEntry> }>(channelUrl('latest')),
  // Here `userId` is the person to be added, not the signed-in user.
  addOwnerToChannel: (channelId: Id, ownerId: Id) => put<Channel>(channelUrl(channelId, 'owner'), { userId: ownerId }),

  /** Gives the new post, which is a draft. */
  createArticle(channelId: Id, article: ArticleToSend) {
    const address = channelUrl(channelId, 'article')
    // Both listings belong to the same channel: its drafts, and at most 20 of its published posts.
    return sendNew<Article>(address, article, [`${address}/draft`, `${address}/published?fetchSize=20`])
  },
  // The id is required although the other fields are optional, because it is part of the address.
  updateArticle: (channelId: Id, article: ArticleToSend & { id: Id }) =>
    put<Article>(articleUrl(channelId, article.id), article),
  deleteArticle: (channelId: Id, articleId: Id) => http.delete(articleUrl(channelId, articleId)),
  publishArticle: switchArticle('publish'),
  pinArticle: switchArticle('pin'),
  markArticleAsImportant: switchArticle('important'),
  makeArticlePublic: switchArticle('public'),
  // The end is sent in either case, also when `enabled` is false.
  highlightArticle: (channelId: Id, articleId: Id, enabled: boolean, accentuateScheduledEnd: ServerDate) =>
    put<Article>(articleUrl(channelId, articleId, 'accentuate'), { enabled, accentuateScheduledEnd }),
  subscribeArticle: (channelId: Id, articleId: Id, enabled: boolean) =>
    put<Article>(articleUrl(channelId, articleId, 'notice'), { userId: userId(), enabled }),
  // The answer is typed as the read details alone, so merge it into the post at hand instead of
  // replacing the post.
  markArticleAsReadForStatistics: (channelId: Id, articleId: Id) =>
    put<Pick<Article, 'userReadDetails'>>(articleUrl(channelId, articleId, 'read'), { userId: userId() }),
  loadArticle: (channelId: Id, articleId: Id) => get<Article>(articleUrl(channelId, articleId)),
  /** In the channel's order, from the one after `fromArticleId`. */
  loadChannelArticlesInStatePublished: (channelId: Id, fromArticleId: Id | undefined, fetchSize: number) =>
    get<Article[]>(
      `${channelUrl(channelId, 'article', 'published')}?fetchSize=${fetchSize}` +
        (fromArticleId ? `&fromArticleId=${encodeURIComponent(fromArticleId)}` : ''),
    ),
  // Takes neither a start nor a size, unlike the published posts, which come in pages.
  loadChannelArticlesInStateDraft: (channelId: Id) => get<Article[]>(channelUrl(channelId, 'article', 'draft')),
  /** Loads the posts for visitors. */
  loadPublicArticles: () => get<Article[]>(`${channelUrl('article', 'public')}?fetchSize=100`),
  reorderArticles: (channelId: Id, channelArticleOrders: PlaceOf<'articleId'>[]) =>
    put(channelUrl(channelId, 'article', 'order'), { channelArticleOrders }),
  /** Loads the newest posts of several channels. Can fail with a 404 when there are none. */
  searchArticles: (
    channelIds: Id[],
    fromArticleId: Id | undefined,
    fetchSize: number,
    accentuateEnabled: boolean | undefined,
  ) => put<Article[]>(channelUrl('article', 'search'), { fromArticleId, fetchSize, channelIds, accentuateEnabled }),
  /** Posts that are gone are missing in the answer, or it is a 404. */
  findArticleInfos: (articleIds: Id[]) => put<ArticleInfo[]>(channelUrl('article', 'info', 'search'), { articleIds }),
  /** `languages` of the answer also holds the translation. */
  translateArticle: (channelId: Id, articleId: Id, language: string, isoCode639_1: string) =>
    put<Article>(articleUrl(channelId, articleId, 'translation'), { language, isoCode639_1 }),
  rateTranslation: (channelId: Id, articleId: Id, language: string, score: number) =>
    put(articleUrl(channelId, articleId, 'translation', 'evaluate'), { language, score }),
  // Taking a reaction back is the same request with `enabled` false.
  setArticleReaction: (channelId: Id, articleId: Id, reactionType: ReactionType, enabled: boolean) =>
    put<Article>(articleUrl(channelId, articleId, 'reaction'), { reactionType, enabled, userId: userId() }),

  // `made` is the comment that an earlier attempt already created, if there is one. Without it the
  // comment is posted. If it has the text "Hi" and "Hi" is sent again, it is returned without a
  // further request; if the text is now "Hi all", the existing comment is updated, so no second
  // one appears.
  createArticleComment(
    channelId: Id,
    articleId: Id,
    text: string,
    documentEmbeddedGalleryIds: Id[],
    cmId: string | undefined,
  ) {
    // The same object is given to `sendOnce`, posted and put, so `cmId` is identical in all three.
    const comment = { text, userId: userId(), documentEmbeddedGalleryIds, cmId }
    const address = articleUrl(channelId, articleId, 'comment')
    return sendOnce(
      comment,
      () => get<Comment[]>(address),
      async (made) => {
        if (!made) return post<Comment>(address, comment, mayComeTwice(comment))
        // The comment's id is encoded here because it is appended after `url` has done its work.
        return made.text === text ? made : put<Comment>(`${address}/${encodeURIComponent(made.commentId)}`, comment)
      },
    )
  },
  getArticleComments: (channelId: Id, articleId: Id) => get<Comment[]>(articleUrl(channelId, articleId, 'comment')),
  updateArticleComment: (channelId: Id, articleId: Id, commentId: Id, text: string, documentEmbeddedGalleryIds: Id[]) =>
    put<Comment>(articleUrl(channelId, articleId, 'comment', commentId), {
      text,
      userId: userId(),
      documentEmbeddedGalleryIds,
    }),
  /** The address names who deletes. */
  deleteArticleComment: (channelId: Id, articleId: Id, commentId: Id) =>
    http.delete(articleUrl(channelId, articleId, 'comment', commentId, 'user', userId() ?? '')),
  translateComment: (channelId: Id, articleId: Id, commentId: Id, language: string, isoCode639_1: string) =>
    put<Comment>(articleUrl(channelId, articleId, 'comment', commentId, 'translation'), { language, isoCode639_1 }),
  // Answers with the comment, not with the post around it.
  setCommentReaction: (channelId: Id, articleId: Id, commentId: Id, reactionType: ReactionType, enabled: boolean) =>
    put<Comment>(articleUrl(channelId, articleId, 'comment', commentId, 'reaction'), {
      reactionType,
      enabled,
      userId: userId(),
    }),
}
