import { reactive } from 'vue'
import { ZvFileCacheService } from '@/document/data/ZvFileCacheService'
import { createAnswerOrder } from '@/shell/answerOrder'
import type { Id } from '@/shell/records'
import { watchSession } from '@/shell/session/sameSession'
import { ImageUrlService } from '@/tenant/ImageUrlService'
import { UserCacheService } from '@/user/data/UserCacheService'
import type { SmallProfile } from '@/user/data/User'
import type { ArticleWrapper } from '../ChannelWrapper'
import { loadDocuments } from './articleDocuments'
import type { Article } from './Channel'
import { channelCache } from './channelCache'
import { seesReaders } from './channelRules'

/** Every post that the user has come across, in its channel or elsewhere. */
const byId = new Map<Id, ArticleWrapper>()
const order = createAnswerOrder()

/** Who has written a comment; nothing for the system and failures. */
export async function findWriter(userId: Id): Promise<SmallProfile | undefined> {
  const user = await UserCacheService.getUser(userId).catch(() => undefined) // logged there
  return !user || typeof user === 'string' || user.userLoadingError ? undefined : user.smallProfile
}

/** Who has written a post; nothing for deleted users, whose posts stand without an author. */
export async function findAuthor(userId: Id): Promise<SmallProfile | undefined> {
  const writer = await findWriter(userId)
  return writer?.deleted ? undefined : writer
}

/** Brings what the record only names: documents, author and picture. */
function complete(wrapper: ArticleWrapper, before?: Article) {
  // Whoever sees how many have opened the documents gets them anew: the post doesn't change by that.
  const isCounted = seesReaders(channelCache.find(wrapper.article.channelId))
  void loadDocuments(wrapper, { before: isCounted ? undefined : before, changed: channelCache.changed })
  if (!wrapper.smallProfile || before?.authorUserId !== wrapper.article.authorUserId) void nameAuthor(wrapper)
  if (!wrapper.imageUrl || before?.lastModifiedImage !== wrapper.article.lastModifiedImage) void findImage(wrapper)
}

async function nameAuthor(wrapper: ArticleWrapper) {
  const isOver = watchSession()
  const { authorUserId } = wrapper.article
  const profile = await findAuthor(authorUserId)
  if (isOver() || authorUserId !== wrapper.article.authorUserId) return
  wrapper.smallProfile = profile
  channelCache.changed()
}

async function findImage(wrapper: ArticleWrapper) {
  const { id, channelId, lastModifiedImage } = wrapper.article
  if (!lastModifiedImage) return void (wrapper.imageUrl = undefined)
  const address = ImageUrlService.channelArticlePreview(channelId, id, lastModifiedImage)
  const url = await ZvFileCacheService.getPicture(address).catch(() => undefined) // then there is no picture
  if (lastModifiedImage !== wrapper.article.lastModifiedImage) return
  wrapper.imageUrl = url
  channelCache.changed()
}

/**
 * Puts a record from the server into the post's one object. `asked` is given when the record was only read: nothing comes
 * back for a post that was deleted since, and one that was changed since stays as it is.
 */
function take(article: Article, asked?: number): ArticleWrapper | undefined {
  const held = byId.get(article.id)
  if (asked && !order.isNews(article.id, asked)) return held
  order.note(article.id, asked)
  const before = held?.article
  const wrapper = held ?? reactive<ArticleWrapper>({ article, languagesArticleDocuments: {} })
  byId.set(article.id, wrapper)
  wrapper.article = article
  complete(wrapper, before)
  channelCache.changed()
  return wrapper
}

/** For stored posts: each gets its one object back, and its author's present name; the stored one would stay for good. */
function adopt(stored: ArticleWrapper) {
  const held = byId.get(stored.article.id)
  if (held) return held
  const wrapper = reactive(stored)
  const author = UserCacheService.findKnownUser(stored.article.authorUserId)?.smallProfile
  wrapper.smallProfile = author?.deleted ? undefined : author
  byId.set(stored.article.id, wrapper)
  return wrapper
}

/** Holds the posts: one object for each. */
export const articleStore = {
  order,
  /** Takes over the answer to a change. */
  take: (article: Article) => take(article)!,
  /** Takes over what was only read; `asked` is the time of the request. */
  takeRead: take,
  adopt,
  find: (id: Id) => byId.get(id),
  remove(id: Id) {
    order.note(id)
    byId.delete(id)
  },
  /** Drops the posts of a channel that is gone, or closed to the user. */
  removeAllOf(channelId: Id) {
    for (const [id, { article }] of byId) if (article.channelId === channelId) articleStore.remove(id)
  },
  reset() {
    byId.clear()
    order.forget()
  },
}
