import type { ArticleLanguage } from '@/channel/data/Channel'
import type { Id } from '@/shell/records'
import { isoMoment } from '../../frame/moments'
import { membersOf } from '../../frame/membership'
import { LargeMap } from '../../frame/store/large'
import type { Tenant } from '../../frame/tenant'
import { isWaiting } from '../../user/demo/users'
import { channelsOf } from '../channels'
import { setPostPicture } from '../postPictures'
import { commentsFrom, postsOf, postsOfChannel, type Post } from '../posts'
import { renumber } from '../publishing'
import { newPost } from '../writing'
import { pictureOf } from './postFiles'

export interface DemoPost {
  id: Id
  /** When it was written and, unless it is a draft, came out. */
  when: string
  by: Id
  texts: Record<string, ArticleLanguage>
  /** The name of its file. */
  picture?: string
  /** Gallery ids of its documents, and of the pictures in its text. */
  files?: Id[]
  embedded?: Id[]
  /** Ids of users with blanks between them, here and for comments. */
  likes?: string
  comments?: [when: string, by: Id, text: string, likes?: string][]
  more?: Partial<Post>
  readers?: Id[]
}

const readersOf = (userIds: Id[]): Post['readers'] => new LargeMap(userIds.map((userId) => [userId, true]))

/** What stands in a post: a heading and paragraphs, which may be markup already. */
export const text = (heading: string, ...paragraphs: string[]): ArticleLanguage => ({
  heading,
  subHeading: '',
  teaserText: '',
  contentText: paragraphs.map((part) => (/^[<{]/.test(part) ? part : `<p>${part}</p>`)).join(''),
})

/** Reads the end of a row: a heading and a paragraph, then both in English. */
export function inBoth(row: string) {
  const [heading, content, english, englishContent] = row.split(' | ').slice(-4) as [string, string, string, string]
  return { de: text(heading, content), en: text(english, englishContent) }
}

/** Some of the many who use the app. */
export const people = (count: number) =>
  Array.from({ length: 75 }, (_, index) => 16 + index)
    .filter((n) => !isWaiting(n))
    .slice(0, count)
    .map((n) => `u${n}`)
    .join(' ')
const ids = (list = '') => list.split(' ').filter(Boolean)

export function addPosts(tenant: Tenant, channelId: Id, posts: DemoPost[]) {
  const channel = channelsOf(tenant).get(channelId)!
  const readers = [...membersOf(tenant, channel)].filter((id) => tenant.users.get(id)?.state === 'CONFIRMED')
  let lastComment = 0
  for (const [index, { id, when, by, texts, more, ...demo }] of posts.entries()) {
    const at = isoMoment(when)
    const forEach = (galleryIds: Id[] = []) =>
      Object.fromEntries(Object.keys(texts).map((language) => [language, galleryIds]))
    const likes = ids(demo.likes)
    // Everybody who likes a post has read it, and others too: the older the more.
    const others = () => readers.filter((_user, place) => (place * 7) % 20 < 6 + Math.min(index, 9))
    const comments = (demo.comments ?? []).map(([written, authorUserId, words, fans]) => ({
      commentId: `${channelId}k${++lastComment}`,
      text: `<p>${words}</p>`,
      authorUserId,
      createdAt: isoMoment(written),
      lastModified: isoMoment(written),
      documentEmbeddedGalleryIds: [],
      likes: new Set(ids(fans)),
    }))
    const post: Post = {
      ...newPost(channel, by),
      id,
      languages: texts,
      languagesDocumentGalleryIds: forEach(demo.files),
      languagesDocumentEmbeddedGalleryIds: forEach(demo.embedded),
      createdAt: at,
      lastModified: at,
      lastModifiedImage: demo.picture && at,
      published: true,
      publishedAt: at,
      likes: new LargeMap(likes.map((userId) => [userId, at])),
      followers: new Set([by, ...comments.map(({ authorUserId }) => authorUserId)]),
      comments: commentsFrom(comments),
      ...more,
      readers: readersOf(demo.readers ?? [...likes, ...others()]),
    }
    if (!post.published) Object.assign(post, { publishedAt: undefined, readers: readersOf([]) })
    postsOf(tenant).set(id, post)
    if (demo.picture) setPostPicture(tenant, post, pictureOf(demo.picture))
  }
  renumber(tenant, channel)
}

/** Plain old posts in the news, to try long lists. A few have read each: thousands would be most of all data. */
export function addMorePosts(tenant: Tenant, wanted: number) {
  const missing = Math.max(0, wanted - postsOfChannel(tenant, 'c1').length)
  const readers = ids(people(30))
  const more = Array.from({ length: missing }, (_, index): DemoPost => {
    const lines = 'Der Hafen hat an diesem Tag wieder viel bewegt. '.repeat(1 + (index % 9))
    const texts = { de: text(`Tagesbericht ${missing - index}`, lines) }
    return { id: `c1x${index + 1}`, when: `${173 + index} 08:00`, by: 'u2', texts, readers }
  })
  addPosts(tenant, 'c1', more)
}
