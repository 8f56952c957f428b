/*
 * Counts, straight from the tenant's records, what was written, published, read, commented and
 * liked on one day. The same check, isThen, decides for messages, posts, events, comments and
 * likes whether a moment belongs to that day. No count is kept here, so the result follows the
 * records as they are when it is asked for.
 */
import { postsOf } from '../channel/posts'
import { allEvents } from '../event/events'
import type { Tenant } from '../frame/tenant'
import { dayOf, isReal } from './history'

/** What people have really done on a day since the demo began. */
export function realActivity(tenant: Tenant, day: number) {
  const isThen = (moment?: string | number) => isReal(tenant, moment) && dayOf(moment!) === day
  const sent = [...tenant.messages.values()]
    .flat()
    .filter(({ systemMessage, creationDate }) => !systemMessage && isThen(creationDate))
  const sentAs = (type: string) => sent.filter(({ messageType }) => messageType === type).length
  // Counts ids, not messages: a TEXT message with two embedded pictures adds 1 to textSentCount
  // and 2 to imageSentCount.
  const included = (name: 'documentEmbeddedGalleryIds' | 'imageEmbeddedGalleryIds') =>
    sent.flatMap((message) => message[name] ?? []).length
  const posts = [...postsOf(tenant).values()].filter(({ deleted }) => !deleted)
  // Reads are taken from these posts alone, on whatever day they were read; comments and likes go
  // by their own moment.
  const published = posts.filter((post) => post.published && isThen(post.publishedAt))
  const events = allEvents(tenant).filter(({ publishedAt }) => isThen(publishedAt))
  // Whatever is not FINALIZED counts as a poll: of 5 events with 2 finalized, 3 are polls.
  const withDate = events.filter(({ state }) => state === 'FINALIZED').length
  return {
    textSentCount: sentAs('TEXT'),
    voiceSentCount: sentAs('VOICE'),
    docSentCount: sentAs('DOCUMENT') + included('documentEmbeddedGalleryIds'),
    imageSentCount: sentAs('IMAGE') + included('imageEmbeddedGalleryIds'),
    fixPublishedCount: withDate,
    pollPublishedCount: events.length - withDate,
    articlePublishedCount: published.length,
    readCount: published.flatMap(({ userReadDetails }) => userReadDetails).length,
    commentCount: posts.flatMap(({ comments }) => comments).filter(({ createdAt }) => isThen(createdAt)).length,
    reactionCount: posts.flatMap(({ likes }) => [...likes.values()]).filter(isThen).length,
  }
}
