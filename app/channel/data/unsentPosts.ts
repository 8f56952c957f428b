import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { createWaitingItems, type Waiting } from '@/shell/outbox/waitingItems'
import type { Id } from '@/shell/records'
import { UNSENT_POSTS } from '@/shell/storage/keys'
import type { Article } from './Channel'

/** A post as its editor has left it. The number of a new one is that of the post. */
export interface UnsentPost extends Waiting {
  channelId: Id
  /** Without an id the server doesn't have it yet. */
  article: Article
  /** What the server had of it when the editing began. */
  before?: Article
  /** The server has all but the picture and the publication. */
  isSaved?: boolean
  /** Whether visitors are to see it: the server has a call of its own for that. */
  isPublic?: boolean
  /** A new teaser picture. */
  image?: DocumentMetadata
  /** It is to come out, or to wait for its date. */
  publishes?: boolean
  /** The attached documents of each language. */
  documents?: Record<string, DocumentMetadata[]>
}

/** What the user has written into channels and the server doesn't have yet. */
export const unsentPosts = createWaitingItems<UnsentPost>({
  key: UNSENT_POSTS,
  isWhole: ({ channelId, article }) => channelId && article?.languages,
  placeOf: ({ channelId }) => channelId,
})

/** What waits of a post, which can be new. */
export const findUnsent = ({ id, cmId }: Pick<Article, 'id' | 'cmId'>) =>
  unsentPosts.all().find((post) => (id ? post.article.id === id : post.cmId === cmId))
