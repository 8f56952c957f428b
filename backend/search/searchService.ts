/*
 * Answers a search over everything the signed-in user may see: messages, news, comments,
 * documents, events, forms, campaigns and surveys. One finder is made from the typed text and
 * handed to each search in turn. A search first narrows the records to those the user may see,
 * then tells the finder their date, their own texts and the names that may complete a match. The
 * hits are then shaped for the client, and empty lists are dropped from the answer.
 */
import { Hono } from 'hono'
import type { FullTextSearchResult } from '@/search/data/FullTextSearchService'
import type { User } from '@/user/data/User'
import { channelsOfUser } from '../channel/channels'
import { articleFor, commentFor, postsOf, seesWriter, shownComments, type Post } from '../channel/posts'
import { messagesOf } from '../chat/messages'
import { documentsOf, metadataOf } from '../document/documents'
import type { StoredFile } from '../document/files'
import { clockTime } from '../event/dates'
import { allEvents, eventFor, maySee, type StoredEvent } from '../event/events'
import { signedIn, type CallEnv } from '../frame/call'
import { groupsWith } from '../frame/membership'
import type { Tenant } from '../frame/tenant'
import { namesOfPerson, newestFinderOf, wordsIn, type FindNewest } from './findNewest'
import { findForms, findSendings } from './findForms'

export const searchService = new Hono<CallEnv>()

/** What people have written; files are found by their names. */
async function findMessages(tenant: Tenant, me: User, find: FindNewest) {
  // The group's name and id travel with each message, as the name helps to find it and the client
  // needs the id.
  const written = groupsWith(tenant, me).flatMap(({ id: groupId, name }) =>
    messagesOf(tenant, groupId)
      .filter(({ systemMessage, messageType }) => !systemMessage && messageType === 'TEXT')
      .map((message) => ({ groupId, name, message })),
  )
  const found = await find(
    written,
    ({ message }) => message.creationDate,
    ({ message }) => [wordsIn(message.content)],
    ({ name, message }) => [name, ...namesOfPerson(tenant, message.userId)],
  )
  return found.map(({ groupId, message }) => ({ ...message, groupId }))
}

/**
 * Articles and comments start from the same visible posts, so a comment can't outlive its post in
 * the results. Comments are searched in all of these posts, not just in the articles found.
 */
async function findNews(tenant: Tenant, me: User, find: FindNewest) {
  const channels = new Map(channelsOfUser(tenant, me).map((channel) => [channel.id, channel]))
  const posts = [...postsOf(tenant).values()].filter(
    ({ channelId, published, deleted }) => published && !deleted && channels.has(channelId),
  )
  // The channel is there because the posts were filtered by it. Where the writer is not shown, the
  // name must not lead to the post either, as a hit would reveal it.
  const writerOf = (post: Post) =>
    seesWriter(tenant, channels.get(post.channelId)!, me, post) ? post.authorUserId : undefined
  // The texts of all languages are searched together, so words from different languages can meet
  // in one hit.
  const articles = await find(
    posts,
    ({ publishedAt }) => publishedAt,
    ({ languages }) =>
      Object.values(languages).flatMap((texts) => [
        texts.heading,
        texts.subHeading,
        texts.teaserText,
        wordsIn(texts.contentText),
      ]),
    (post) => [channels.get(post.channelId)!.names, ...namesOfPerson(tenant, writerOf(post))],
  )
  const comments = await find(
    posts.flatMap((post) => Array.from(shownComments(post).values(), (comment) => ({ post, comment }))),
    ({ comment }) => comment.createdAt,
    ({ comment }) => [wordsIn(comment.text)],
    ({ post, comment }) => [channels.get(post.channelId)!.names, ...namesOfPerson(tenant, comment.authorUserId)],
  )
  return {
    articles: articles.map((post) => articleFor(tenant, me, post)),
    comments: comments.map(({ comment, post: { id: articleId, channelId, languages, showAuthorEnabled } }) => ({
      ...commentFor(me, comment),
      channelArticleInfo: { articleId, channelId, languages, showAuthorEnabled },
    })),
  }
}

/** Personal documents are known by their kind and batch: their files have numbers for names. */
async function findDocuments(tenant: Tenant, me: User, find: FindNewest) {
  const shown = (file: StoredFile) => metadataOf(tenant, me, file)
  const placeOf = ({ firstLevelName, secondLevelName }: ReturnType<typeof shown>) => [firstLevelName, secondLevelName]
  // Without dates all files compare as equal, and the stable sort leaves them in the order of
  // `documentsOf`. For personal files the place is among their own texts, so it can find them
  // alone; for others it is just a name.
  const found = await find(
    documentsOf(tenant, me),
    () => undefined, // they come in their order
    (file) => [
      file.filename,
      file.details?.comment,
      ...(file.owner?.type === 'dispatch_mapping' ? placeOf(shown(file)) : []),
    ],
    (file) => {
      const entry = shown(file)
      return [...placeOf(entry), ...namesOfPerson(tenant, entry.uploadBy)]
    },
  )
  return found.map((file) => ({ entry: shown(file) }))
}

/** Later than any event. */
const LAST = 8.64e15

/** By when an event begins; of a poll the first date counts. Coming events stand before those that are over, the nearest first. */
const orderOf = ({ dates, selectedDate, archived }: StoredEvent) => {
  const date = selectedDate ?? dates[0]?.date
  // The finder puts the greatest value first. Coming events at times 100 and 200 get LAST - 100
  // and LAST - 200, so the nearer leads, and both stay above a past event at 50. An event without
  // a date gives undefined, which sorts behind these.
  return date && (archived ? clockTime(date) : LAST - clockTime(date))
}

async function findEvents(tenant: Tenant, me: User, find: FindNewest) {
  const groups = new Map(groupsWith(tenant, me).map((group) => [group.id, group]))
  // The group is looked up among the user's own, so events of other groups drop out before
  // `maySee` is asked. This also makes the lookup in `findEvents` below certain to succeed.
  const events = allEvents(tenant).filter((event) => {
    const group = groups.get(event.groupId)
    return group && !event.markedAsTrash && maySee(tenant, group, me, event)
  })
  const found = await find(
    events,
    orderOf,
    ({ name, description, selectedLocation }) => [name, description, selectedLocation],
    ({ groupId }) => [groups.get(groupId)!.name],
  )
  return found.map((event) => eventFor(tenant, me, event))
}

// Without a text the finder has no terms and each list stays empty, so the answer is an empty
// object. The searches run one after another, sharing one finder.
searchService.get('/search', async (call) => {
  const { tenant, me } = signedIn(call)
  const find = newestFinderOf(call.req.query('text') ?? '')
  const result: FullTextSearchResult = {
    messages: await findMessages(tenant, me, find),
    ...(await findNews(tenant, me, find)),
    documents: await findDocuments(tenant, me, find),
    events: await findEvents(tenant, me, find),
    forms: await findForms(tenant, me, find),
    campaigns: await findSendings(tenant, me, find, 'campaign'),
    surveys: await findSendings(tenant, me, find, 'survey'),
  }
  // An answer without any list says that nothing was found.
  return call.json(Object.fromEntries(Object.entries(result).filter(([, list]) => list.length)))
})
