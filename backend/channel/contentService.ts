import { Hono } from 'hono'
import { addPlaces, documentsOf, metadataOf, waitsFor } from '../document/documents'
import type { StoredFile } from '../document/files'
import { addRights } from '../frame/rights'
import type { LargeMap } from '../frame/store/large'
import type { Tenant } from '../frame/tenant'
import { eachAlone } from '../frame/unattended'
import { signedIn, type Call, type CallEnv } from '../frame/call'
import { channelCalls } from './channelCalls'
import { channelsOf } from './channels'
import { commentCalls } from './commentCalls'
import { placeOf } from './files'
import { forgetUnposted } from './forgetting'
import { listChannels } from './news'
import { postCalls } from './postCalls'
import { commentsFrom, postsOf, type Post, type StoredComment } from './posts'
import { keepSchedules } from './publishing'
import { readerCalls } from './readerCalls'
import { streams } from './streams'

/** Fixed words come before the routes that begin with a channel's or post's id. */
export const contentService = new Hono<CallEnv>()
  .route('/channel/article', streams)
  .route('/channel', channelCalls)
  .route('/channel/:channelId/article', postCalls)
  .route('/channel/:channelId/article', readerCalls)
  .route('/channel/:channelId/article/:articleId/comment', commentCalls)

/** Newest first. What concerns the reading stands in a record of its own here. */
function answerDocuments(call: Call, isWanted: (file: StoredFile, userId: string) => boolean) {
  const { tenant, me } = signedIn(call)
  const files = documentsOf(tenant, me).filter((file) => isWanted(file, me.id))
  const records = files.map((file) => {
    const { important, currentUserRead, active, dueDate, ...record } = metadataOf(tenant, me, file)
    return { ...record, meta: { important, currentUserRead, active, dueDate } }
  })
  return call.json(records)
}

contentService.get('/search/document', (call) => answerDocuments(call, () => true))
contentService.get('/search/document/important/unread', (call) => answerDocuments(call, waitsFor))

/** In earlier versions the comments of a post were a part of it, and written anew with each of them. */
function takeComments(post: Post) {
  const comments = post.comments as unknown as StoredComment[] | LargeMap<StoredComment>
  if (Array.isArray(comments)) post.comments = commentsFrom(comments)
}

/** Makes an organisation's channels known to tokens and badges, and their posts come and go by the clock. */
export function startChannels(tenant: Tenant) {
  eachAlone(postsOf(tenant).values(), takeComments)
  addRights(tenant, ['CO', 'CA', 'CV'], channelsOf(tenant))
  addPlaces(tenant, 'channel', (id) => placeOf(tenant, id))
  listChannels(tenant)
  keepSchedules(tenant)
  forgetUnposted(tenant)
}
