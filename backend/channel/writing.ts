/*
 * Turns what a client has sent, still untyped, into the fields of stored channels and posts. Both
 * writers check and gather the new values in one object first and then assign it to the object
 * they were given, so nothing is half written when a value is refused while gathering. A new post
 * takes its defaults from the channel in newPost, and writePost fills it. To recognise a repeated
 * sending, postSentBefore builds the texts with the same helper as writePost and compares them
 * with the stored ones.
 */
import { isDeepStrictEqual } from 'node:util'
import type { ArticleContent, ArticleLanguage, Channel, NotificationType } from '@/channel/data/Channel'
import type { Id, Multilingual, Whole } from '@/shell/records'
import { knownZone } from '@/ui/date-choice/zoneClock'
import type { User } from '@/user/data/User'
import {
  byLanguage,
  colorIn,
  flagsOf,
  idListsOf,
  isRecord,
  nameFrom,
  recordOf,
  refuse,
  textOf,
  textsOf,
  type Sent,
} from '../frame/call'
import { isOwner } from '../frame/membership'
import { rolesFrom } from '../frame/rights'
import { LargeMap } from '../frame/store/large'
import { newId, now, type Tenant } from '../frame/tenant'
import { serverDateFrom } from '../frame/wallClock'
import { usableFiles } from './files'
import type { Post } from './posts'

/**
 * Anything but the two known types drops out: of the texts PUSH and SMS only PUSH is left.
 */
const notificationTypesFrom = (value: unknown) =>
  textsOf(value).filter((type): type is NotificationType => type === 'PUSH' || type === 'EMAIL')

/** Writes what a client has sent into a channel. */
export function writeChannel(tenant: Tenant, me: User, channel: Channel, sent: Sent) {
  // One language with a usable name is enough; the others may lack one.
  const names: Multilingual = byLanguage(sent.names, textOf)
  if (!Object.values(names).some(nameFrom)) refuse(400, 'name is missing')
  // The fields are listed one by one instead of spreading what was sent, so a client can't slip
  // its own id, position or lastModified into the channel.
  const changes: Whole<Omit<Channel, 'id' | 'position' | 'favorite' | 'lastModified' | 'cmId'>> = {
    names,
    descriptions: byLanguage(sent.descriptions, textOf),
    options: { color: colorIn(sent.options) },
    articleNotificationTypes: notificationTypesFrom(sent.articleNotificationTypes),
    ...flagsOf(sent, [
      'articleCreateForEveryoneEnabled',
      'staticContentEnabled',
      'articleCommentAllowed',
      'articleReactionAllowed',
      'articleShowAuthorEnabled',
    ]),
    ...rolesFrom(tenant, me, sent, channel),
  }
  // Changes the channel in place, so whoever holds it sees the new values. Keys that aren't in the
  // changes keep theirs.
  Object.assign(channel, changes)
}

/** A draft without any text, with the channel's own settings. */
export function newPost(channel: Channel, authorUserId: Id, cmId?: string): Post {
  // Read once for both dates: isAsCreated compares them as strings, and a second reading one
  // millisecond later would make a fresh post look changed.
  const createdAt = new Date(now()).toISOString()
  // The channel's settings are taken over at this moment. The list of notification types is the
  // channel's own array, so replace it, as writePost does, and never push to it.
  return {
    id: newId('a'),
    channelId: channel.id,
    languages: {},
    languagesDocumentGalleryIds: {},
    languagesDocumentEmbeddedGalleryIds: {},
    published: false,
    scheduledEnabled: false,
    createdAt,
    lastModified: createdAt,
    authorUserId,
    position: 0,
    showAuthorEnabled: channel.articleShowAuthorEnabled,
    pinEnabled: false,
    accentuateEnabled: false,
    importantEnabled: false,
    publicEnabled: false,
    commentAllowed: channel.articleCommentAllowed,
    reactionAllowed: channel.articleReactionAllowed,
    simplePost: false,
    notificationTypes: channel.articleNotificationTypes,
    readers: new LargeMap(),
    likes: new LargeMap(),
    followers: new Set([authorUserId]),
    comments: new LargeMap(),
    cmId,
  }
}

/**
 * The stored texts of the same language are handed on for the score, which the client doesn't
 * supply. It is therefore equal on both sides when postSentBefore compares.
 */
const textsOfPost = (post: Post, sent: Sent) =>
  byLanguage(sent.languages, (texts, language) => textsFrom(texts, post.languages[language]))

/** Nobody has published or changed it since, or read it. */
export const isAsCreated = ({ createdAt, lastModified }: Post) => lastModified === createdAt

/**
 * The post that its writer has sent before, when the answer was lost on the way. One that was changed since then is another
 * one, unless it has the same texts.
 */
export const postSentBefore = (posts: Post[], me: User, sent: Sent) =>
  posts.find(
    (post) =>
      post.cmId &&
      post.cmId === sent.cmId &&
      post.authorUserId === me.id &&
      (isAsCreated(post) || isDeepStrictEqual(post.languages, textsOfPost(post, sent))),
  )

/** Writes what a client has sent into a post. Whether it is out, pinned or public have calls of their own. */
export function writePost(tenant: Tenant, channel: Channel, post: Post, me: User, sent: Sent) {
  if (!isRecord(sent.languages)) refuse(400, 'texts are missing')
  // Only a real boolean counts. A missing value or the text 'false' leaves the post's setting as
  // it is.
  const flag = (name: 'showAuthorEnabled' | 'commentAllowed' | 'reactionAllowed' | 'simplePost') =>
    typeof sent[name] === 'boolean' ? sent[name] : post[name]
  const filesFrom = (value: unknown) =>
    byLanguage(idListsOf(value), (ids) => usableFiles(tenant, channel, me, textsOf(ids)))
  // Once a post is out, its start date stays, whatever the client sends for it.
  const { published, publishedScheduledStart } = post
  // For others than administrators and owners the marks come from the post itself, so an author's
  // edit neither sets nor removes them. Those who may set them have to send them each time: a
  // missing one counts as false.
  const mayHighlight = me.admin || isOwner(tenant, channel, me)
  const { importantEnabled, accentuateEnabled, accentuateScheduledEnd } = mayHighlight ? sent : post
  // An empty list of notification types is truthy and clears them, while a missing one keeps the
  // old. The end of the accentuation is dropped together with the accentuation.
  const content: Whole<ArticleContent> = {
    languages: textsOfPost(post, sent),
    languagesDocumentGalleryIds: filesFrom(sent.languagesDocumentGalleryIds),
    filesInOrder: sent.filesInOrder === true,
    languagesDocumentEmbeddedGalleryIds: filesFrom(sent.languagesDocumentEmbeddedGalleryIds),
    showAuthorEnabled: flag('showAuthorEnabled'),
    commentAllowed: flag('commentAllowed'),
    reactionAllowed: flag('reactionAllowed'),
    notificationTypes: sent.notificationTypes ? notificationTypesFrom(sent.notificationTypes) : post.notificationTypes,
    publishedScheduledStart: published ? publishedScheduledStart : serverDateFrom(sent.publishedScheduledStart),
    publishedScheduledEnd: serverDateFrom(sent.publishedScheduledEnd),
    importantEnabled: importantEnabled === true,
    accentuateEnabled: accentuateEnabled === true,
    accentuateScheduledEnd: accentuateEnabled === true ? serverDateFrom(accentuateScheduledEnd) : undefined,
  }
  Object.assign(post, content)
  post.simplePost = flag('simplePost')
  // A zone that isn't known leaves the earlier one in place.
  post.publishTimezone = knownZone(textOf(sent.publishTimezone)) ?? post.publishTimezone
  // Clearing the date ends the wait for it; only publishing begins one.
  if (!published) post.scheduledEnabled &&= sent.scheduledEnabled === true && Boolean(post.publishedScheduledStart)
}

/**
 * Takes over just the four texts, so other keys that a client adds are lost. A language that is
 * new to the post has no score yet.
 */
function textsFrom(value: unknown, before?: ArticleLanguage): Whole<ArticleLanguage> {
  const texts = recordOf(value)
  return {
    heading: textOf(texts.heading),
    subHeading: textOf(texts.subHeading),
    teaserText: textOf(texts.teaserText),
    contentText: textOf(texts.contentText),
    languageScore: before?.languageScore,
  }
}
