import type { Article, Channel, Comment } from '@/channel/data/Channel'
import type { Id, Iso } from '@/shell/records'
import type { User } from '@/user/data/User'
import { refuse, signedIn, type Call } from '../frame/call'
import { isMember } from '../frame/membership'
import { isPresent } from '../frame/rights'
import { LargeMap } from '../frame/store/large'
import { ownRecords, type Tenant } from '../frame/tenant'
import { usualZone } from '../frame/wallClock'
import { channelFor, channelForGuest, channelOfCall, channelsOf, isAuthor, mayWrite } from './channels'

type Personal = 'userReactionTypes' | 'userReactionTypesDetails'

/** A comment without what differs from user to user. */
export interface StoredComment extends Omit<Comment, Personal> {
  /** The users who like the comment. */
  likes: ReadonlySet<Id>
  /** The number that its writer's draft had. */
  cmId?: string
}

/** A post without what differs from user to user. */
export interface Post extends Omit<
  Article,
  Personal | 'notificationActive' | 'countComments' | 'cmId' | 'userReadDetails'
> {
  /** The users who have read the post. */
  readers: LargeMap<true>
  /** The users who like the post, and since when. */
  likes: LargeMap<Iso>
  /** The users who hear of new comments. */
  followers: Set<Id>
  /** Oldest first. */
  comments: LargeMap<StoredComment>
  /** The number that its writer's editor gave it. */
  cmId?: string
  /** The post is deleted. It stays for clients that go on from it to the next page. */
  deleted?: boolean
}

export const commentsFrom = (comments: StoredComment[]) =>
  new LargeMap(comments.map((comment) => [comment.commentId, comment]))

export const postsOf = ownRecords('posts', () => new Map<Id, Post>())

export const postsOfChannel = (tenant: Tenant, channelId: Id) =>
  [...postsOf(tenant).values()].filter((post) => post.channelId === channelId && !post.deleted)

/* Order */

export const newestFirst = (a: Post, b: Post) =>
  compare(b.publishedAt, a.publishedAt) || compare(b.createdAt, a.createdAt) || compare(b.id, a.id)
const compare = (a = '', b = '') => (a === b ? 0 : a < b ? -1 : 1)

/** Whether the authors of the channel decide the order of its posts. */
export const keepsOrder = ({ staticContentEnabled, articleCreateForEveryoneEnabled }: Channel) =>
  staticContentEnabled && !articleCreateForEveryoneEnabled

/** Compares posts by the channel's own order; in other channels pinned ones stand above the newest. */
export const orderOf = (channel: Channel) =>
  keepsOrder(channel)
    ? (a: Post, b: Post) => a.position - b.position || newestFirst(a, b)
    : (a: Post, b: Post) => Number(b.pinEnabled) - Number(a.pinEnabled) || newestFirst(a, b)

const LARGEST_PAGE = 500

/** The posts that follow the one that a client names; it may have been withdrawn or deleted meanwhile. */
export function pageOf(
  tenant: Tenant,
  posts: Post[],
  order: (a: Post, b: Post) => number,
  from: unknown,
  size: unknown,
) {
  const start = from ? (postsOf(tenant).get(String(from)) ?? refuse(404, 'no such post')) : undefined
  const length = Math.min(Math.max(Math.trunc(Number(size)) || 1, 1), LARGEST_PAGE)
  return posts
    .filter((post) => !start || order(start, post) < 0)
    .sort(order)
    .slice(0, length)
}

/* Who sees what */

export const mayEdit = (tenant: Tenant, channel: Channel, user: User, post: Post) =>
  post.authorUserId === user.id || isAuthor(tenant, channel, user)

/** Whether the user changes what a post says. Once it is out, or waits for its date, that is publishing. */
export const mayRewrite = (tenant: Tenant, channel: Channel, user: User, post: Post) =>
  mayEdit(tenant, channel, user, post) &&
  (!(post.published || post.scheduledEnabled) || mayWrite(tenant, channel, user))

/** Whether a reader of the channel sees a post. Where everybody writes, drafts are private. */
export const maySee = (tenant: Tenant, channel: Channel, user: User, post: Post) =>
  post.published ||
  post.authorUserId === user.id ||
  (!channel.articleCreateForEveryoneEnabled && isAuthor(tenant, channel, user))

/** Whether the user learns who has written a post: readers do only if it says so. */
export const seesWriter = (tenant: Tenant, channel: Channel, user: User, post: Post) =>
  post.showAuthorEnabled || user.admin || mayEdit(tenant, channel, user, post)

export const isPublicPost = ({ published, publicEnabled, deleted }: Post) => published && publicEnabled && !deleted

/** A channel as the user sees it, if they do: all its readers, and who else is in the organisation once visitors read a post. */
export function channelSeenBy(tenant: Tenant, user: User, channel: Channel) {
  if (isMember(tenant, channel, user)) return channelFor(tenant, user, channel)
  return postsOfChannel(tenant, channel.id).some(isPublicPost) ? channelForGuest(tenant, user, channel) : undefined
}

/** Switched off, comments are kept, but nobody is to see them anywhere. */
export const shownComments = ({ commentAllowed, comments }: Post) => (commentAllowed ? comments : noComments)
const noComments: ReadonlyMap<Id, StoredComment> = new Map()

/** The post that a call's address names; 404 for everybody who doesn't see it. */
export function postOfCall(call: Call) {
  const { tenant, me, channel } = channelOfCall(call)
  const post = postsOf(tenant).get(call.req.param('articleId') ?? '')
  if (!post || post.deleted || post.channelId !== channel.id || !maySee(tenant, channel, me, post))
    refuse(404, 'no such post')
  return { tenant, me, channel, post, answer: () => call.json(articleFor(tenant, me, post)) }
}

/** The same for a post that visitors read: everybody in the organisation may, too. */
export function seenPostOfCall(call: Call) {
  const { tenant, me } = signedIn(call)
  const post = postsOf(tenant).get(call.req.param('articleId') ?? '')
  if (!post || post.channelId !== call.req.param('channelId') || !isPublicPost(post)) return postOfCall(call)
  return { tenant, me, post, answer: () => call.json(articleFor(tenant, me, post)) }
}

/* Records for the clients */

const reactions = (likes: Iterable<Id>, user: User | undefined): Pick<Article, Personal> => {
  const userIds = user ? [...likes] : []
  return {
    userReactionTypes: user && userIds.includes(user.id) ? ['LIKE'] : [],
    userReactionTypesDetails: { LIKE: userIds.map((userId) => ({ userId })) },
  }
}

/**
 * Visitors get no names of people. Only those who write in the channel learn who has read a post, and who has written one
 * that doesn't say so, and whose clock its dates mean. Deleted people count as readers no more than among those who could read it.
 */
export function articleFor(tenant: Tenant, user: User | undefined, post: Post): Article {
  const { readers, likes, followers, comments: _comments, cmId: _cmId, ...record } = post
  const channel = channelsOf(tenant).get(post.channelId)!
  if (user && !isMember(tenant, channel, user))
    return { ...articleFor(tenant, undefined, post), commentAllowed: false, reactionAllowed: false, countComments: 0 }
  const seesReaders = user && (user.admin || mayEdit(tenant, channel, user, post))
  return {
    ...record,
    ...reactions(likes.keys(), user),
    authorUserId: user && seesWriter(tenant, channel, user, post) ? post.authorUserId : 'unknown',
    publishedAt: post.published ? post.publishedAt : undefined,
    publishTimezone: seesReaders ? (post.publishTimezone ?? usualZone(tenant)) : undefined,
    channelNames: channel.names,
    countComments: shownComments(post).size,
    notificationActive: Boolean(user && followers.has(user.id)),
    userReadDetails: [...readers.keys()]
      .filter((userId) => (seesReaders || userId === user?.id) && isPresent(tenant, userId))
      .map((userId) => ({ userId })),
  }
}

export const commentFor = (user: User, { likes, cmId: _cmId, ...record }: StoredComment): Comment => ({
  ...record,
  ...reactions(likes, user),
})
