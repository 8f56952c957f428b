import type { ArticleLanguage, Channel } from '@/channel/data/Channel'
import type { Id } from '@/shell/records'
import { isoMoment } from '../../frame/moments'
import type { Tenant } from '../../frame/tenant'
import { channelsOf } from '../channels'
import { setPostPicture } from '../postPictures'
import { postsOf, postsOfChannel, type Post } from '../posts'
import { renumber } from '../publishing'
import { newPost } from '../writing'
import type { OwnPicture } from '../../document/ownPictures'

interface DemoText extends Partial<ArticleLanguage> {
  heading: string
}

export interface DemoPost {
  id: Id
  /** A moment before the start; drafts have been written then. */
  when: string
  by: Id
  texts: Record<string, DemoText>
  picture?: OwnPicture
  /** Ids, with blanks between them. */
  likes?: string
  files?: Id[]
  embedded?: Id[]
  /** When, who, what, and who likes it. */
  comments?: [when: string, by: Id, text: string, likes?: string][]
  more?: Partial<Post>
}

const ids = (text = '') => text.split(' ').filter(Boolean)

function postFrom(
  channel: Channel,
  { id, when, by, texts, picture, likes, files, embedded, comments, more }: DemoPost,
): Post {
  const at = isoMoment(when)
  const forEach = <T>(value: T) => Object.fromEntries(Object.keys(texts).map((language) => [language, value]))
  const languages = Object.entries(texts).map(([language, text]): [string, ArticleLanguage] => [
    language,
    { subHeading: '', teaserText: '', contentText: '', ...text },
  ])
  return {
    ...newPost(channel, by),
    id,
    languages: Object.fromEntries(languages),
    languagesDocumentGalleryIds: forEach(files ?? []),
    languagesDocumentEmbeddedGalleryIds: forEach(embedded ?? []),
    createdAt: at,
    lastModified: at,
    lastModifiedImage: picture && at,
    published: true,
    publishedAt: at,
    publishTimezone: 'Europe/Berlin',
    likes: new Map(ids(likes).map((userId) => [userId, at])),
    followers: new Set([by, ...(comments ?? []).map(([, writer]) => writer)]),
    userReadDetails: ids(likes).map((userId) => ({ userId })),
    comments: (comments ?? []).map(([written, authorUserId, text, fans], index) => ({
      commentId: `${id.replace('a', 'k')}${index}`,
      text: `<p>${text}</p>`,
      authorUserId,
      createdAt: isoMoment(written),
      lastModified: isoMoment(written),
      documentEmbeddedGalleryIds: [],
      likes: new Set(ids(fans)),
    })),
    ...more,
  }
}

export function addPosts(tenant: Tenant, channelId: Id, posts: DemoPost[]) {
  const channel = channelsOf(tenant).get(channelId)!
  for (const demo of posts) {
    const post = postFrom(channel, demo)
    postsOf(tenant).set(post.id, post)
    if (demo.picture) setPostPicture(tenant, post, demo.picture)
  }
  renumber(tenant, channel)
}

/** Plain old posts in the news, to try long lists. */
export function addMorePosts(tenant: Tenant, wanted: number) {
  const numbers = Array.from({ length: Math.max(0, wanted - postsOfChannel(tenant, 'c1').length) }, (_, n) => n + 1)
  const more = numbers.map((n): DemoPost => {
    const contentText = `<p>${'Der Hafen hat an diesem Tag wieder viel bewegt. '.repeat(1 + (n % 9))}</p>`
    return {
      id: `c1x${n}`,
      when: `${90 + n} 08:00`,
      by: 'u2',
      texts: { de: { heading: `Tagesbericht ${n}`, contentText } },
    }
  })
  addPosts(tenant, 'c1', more)
}
