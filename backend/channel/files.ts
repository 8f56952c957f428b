import type { Channel } from '@/channel/data/Channel'
import type { Id, Multilingual } from '@/shell/records'
import type { User } from '@/user/data/User'
import { mayRead, type DocumentPlace } from '../document/documents'
import { dropFile, fileOf, type StoredFile } from '../document/files'
import { isMember } from '../frame/membership'
import { ownParts, type Tenant } from '../frame/tenant'
import { channelsOf, isAuthor } from './channels'
import { isPublicPost, maySee, postsOfChannel, seesWriter, shownComments, type Post } from './posts'

/** Documents and embedded pictures of the text itself. */
const ownFiles = ({ languagesDocumentGalleryIds, languagesDocumentEmbeddedGalleryIds }: Post) =>
  [languagesDocumentGalleryIds, languagesDocumentEmbeddedGalleryIds].flatMap((lists) => Object.values(lists).flat())
const filesWith = (post: Post, comments: Pick<Post['comments'], 'values'>) => [
  ...ownFiles(post),
  ...Array.from(comments.values(), ({ documentEmbeddedGalleryIds }) => documentEmbeddedGalleryIds).flat(),
]
export const filesOf = (post: Post) => filesWith(post, post.comments)

const headingsOf = ({ languages }: Post): Multilingual =>
  Object.fromEntries(Object.entries(languages).map(([language, { heading }]) => [language, heading]))

/** The posts of a channel by the files that they show. */
function holdersIn(tenant: Tenant, channelId: Id) {
  const holders = new Map<Id, Post[]>()
  for (const post of postsOfChannel(tenant, channelId))
    for (const galleryId of new Set(filesWith(post, shownComments(post))))
      if (holders.has(galleryId)) holders.get(galleryId)!.push(post)
      else holders.set(galleryId, [post])
  return holders
}

const knownHolders = ownParts(() => new Map<Id, ReturnType<typeof holdersIn>>())
/** Lists ask this of thousands of files in one go, in which no post changes. */
function holdersOf(tenant: Tenant, channelId: Id, { galleryId }: StoredFile) {
  const known = knownHolders(tenant)
  if (!known.size) queueMicrotask(() => known.clear())
  if (!known.has(channelId)) known.set(channelId, holdersIn(tenant, channelId))
  return known.get(channelId)!.get(galleryId) ?? []
}

/** Files are seen by those who see a post that has them; before that, by the uploader alone. */
export function placeOf(tenant: Tenant, channelId: Id): DocumentPlace | undefined {
  const channel = channelsOf(tenant).get(channelId)
  if (!channel) return undefined
  const postsWith = (file: StoredFile) => holdersOf(tenant, channelId, file)
  const isPosted = (user: User, file: StoredFile) => postsWith(file).some((post) => maySee(tenant, channel, user, post))
  const isPublic = (file: StoredFile) =>
    postsWith(file).some((post) => isPublicPost(post) && ownFiles(post).includes(file.galleryId))
  return {
    name: channel.names,
    mayRead: (user, file) =>
      isPublic(file) || (isMember(tenant, channel, user) && (file.uploadBy === user.id || isPosted(user, file))),
    isListed: isPosted,
    mayAdd: (user) => isMember(tenant, channel, user), // readers add files to their comments
    seesReaders: (user) => user.admin || isAuthor(tenant, channel, user),
    isAnonymous: (user, file) =>
      file.uploadBy !== user.id &&
      (!isMember(tenant, channel, user) ||
        postsWith(file).some(
          (post) => ownFiles(post).includes(file.galleryId) && !seesWriter(tenant, channel, user, post),
        )),
    isPublic,
    partOf(file, user) {
      const reader = user && isMember(tenant, channel, user) ? user : undefined
      const isSeen = (post: Post) => (reader ? maySee(tenant, channel, reader, post) : isPublicPost(post))
      const post = postsWith(file).find(isSeen)
      return post && { secondLevelKey: post.id, secondLevelName: headingsOf(post) }
    },
  }
}

/** Of the files that a client names for a text, those of this channel that the writer sees. */
export function usableFiles(tenant: Tenant, channel: Channel, writer: User, galleryIds: Id[]) {
  return [...new Set(galleryIds)].filter((galleryId) => {
    const file = fileOf(tenant, galleryId)
    return file?.owner?.type === 'article' && file.owner.firstLevelKey === channel.id && mayRead(tenant, writer, file)
  })
}

/** Deletes the files of a deleted text, except those that stand elsewhere in the channel too. */
export function dropUnused(tenant: Tenant, channelId: Id, galleryIds: Id[]) {
  const used = new Set(postsOfChannel(tenant, channelId).flatMap(filesOf))
  for (const galleryId of galleryIds) if (!used.has(galleryId)) dropFile(tenant, galleryId)
}
