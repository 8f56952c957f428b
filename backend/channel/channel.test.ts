// @vitest-environment node
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { Article, Channel, Comment } from '@/channel/data/Channel'
import { issueToken } from '../frame/tokens'
import type { BadgeList } from '../notification/badges'
import { claimsIn, clockIn, startTestServer } from '../testClient'
import { channelsOf } from './channels'
import { postsOf } from './posts'

let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => {
  server = await startTestServer({ testSwitches: true })
})
// Tests here move the clock, change rights and delete people, so each one has to start from the
// demo's first state.
beforeEach(() => server.cause('reset'))
afterAll(() => server.stop())

const tokenOf = (userId: string) => issueToken(server.tenant(), server.tenant().users.get(userId)!)

/**
 * An empty userId sends no token, which makes the call one of a visitor.
 */
const call = (userId: string, method: string, path: string, body?: object) =>
  server.ask(`/service/${path}`, { method, body, token: userId ? tokenOf(userId) : undefined })
const content = (userId: string, method: string, path: string, body?: object) =>
  call(userId, method, `content/v1/channel/${path}`, body)

const texts = (heading: string) => ({ languages: { en: { heading, contentText: '<p>Text</p>' } } })
const write = async (userId: string, channelId: string, heading = 'New', more = {}) =>
  (await content(userId, 'POST', `${channelId}/article`, { ...texts(heading), ...more })).data as Article
/**
 * Of the post, only its id and its channel are used. An outdated copy therefore works, and so does
 * one with another id put in its place.
 */
const switchTo = (userId: string, { channelId, id }: Article, what: string, enabled = true) =>
  content(userId, 'PUT', `${channelId}/article/${id}/${what}`, { enabled, userId })
async function publish(userId: string, channelId: string, heading?: string, more?: object) {
  // A new post is a draft, so publishing takes a second call. The answer to that call is returned,
  // since it has the later lastModified.
  const post = await write(userId, channelId, heading, more)
  return (await switchTo(userId, post, 'publish')).data as Article
}

const listed = async (userId: string, list: string) =>
  ((await content(userId, 'GET', list)).data as Article[]).map(({ id }) => id)
/**
 * The size is meant to bring a whole channel in one page, so that tests can compare complete
 * lists.
 */
const published = (userId: string, channelId = 'c1') => listed(userId, `${channelId}/article/published?fetchSize=500`)

async function badges(userId: string, channelId = 'c1') {
  const { channelBadges } = (await call(userId, 'GET', `badge/v1/user/${userId}`)).data
  const idsIn = (list?: BadgeList) => list?.values.map(({ id }) => id) ?? []
  // The result holds the ids of new posts, of new comments and of new likes, in this order. The
  // tests pick them by index, and a list missing in the answer counts as empty.
  const { articleNew, articleCommentNew, articleReactionNew } = channelBadges[channelId]
  return [articleNew, articleCommentNew, articleReactionNew].map(idsIn)
}

const uploadTo = async (userId: string, path: string) => {
  const body = new FormData()
  body.append('file', new File(['Hello'], 'note.txt', { type: 'text/plain' }))
  // The content type is left out on purpose: fetch sets it for a form together with the boundary
  // between its parts, and a value given here would lack that.
  const headers = { 'X-TENANT-KEY': 'tellimora', 'X-AUTH-TOKEN': tokenOf(userId) }
  const response = await fetch(`${server.origin}/service/${path}`, { method: 'POST', headers, body })
  return ((await response.json()) as { documentMetadata: { galleryId: string } }).documentMetadata.galleryId
}

test('an edit that is sent again after a lost answer has missed nobody, unless somebody else was quicker', async () => {
  const post = await write('u3', 'c1')
  const save = async (heading: string) =>
    (await content('u3', 'PUT', `c1/article/${post.id}`, { ...post, ...texts(heading) })).status
  // Each save sends the lastModified of the draft, which is outdated after the first. The second
  // passes because its text is what u3 has already stored. Theirs differs and gets 409, so Mine is
  // still stored and passes again.
  expect([await save('Mine'), await save('Mine'), await save('Theirs'), await save('Mine')]).toEqual([
    200, 200, 409, 200,
  ])
  const { lastModified } = (await content('u1', 'GET', `c1/article/${post.id}`)).data as Article
  // With the current lastModified, u1 gets through. Now the stored text is that of somebody else,
  // and the same repeated save of u3 has to be refused.
  await content('u1', 'PUT', `c1/article/${post.id}`, { ...post, ...texts('Hers'), lastModified })
  expect(await save('Mine')).toBe(409)
})

test('a withdrawn post takes its channel back to its former place on the start page', async () => {
  const place = async () =>
    (await call('u5', 'GET', 'badge/v1/user/u5')).data.channelBadges.c1.lastModifiedDisplay as string
  const before = await place()
  const post = await publish('u3', 'c1')
  // These are moments as text, which sort by time when compared as strings.
  expect((await place()) > before).toBe(true)
  await switchTo('u3', post, 'publish', false)
  expect(await place()).toBe(before)
})

test('a post reaches the readers, and its comments and likes reach those whom they concern', async () => {
  const draft = await write('u3', 'c1')
  expect(draft).toMatchObject({ published: false, authorUserId: 'u3', notificationActive: true })
  expect(await published('u4')).not.toContain(draft.id)
  // A draft answers 404 to a reader, so that not even its existence shows.
  expect((await content('u4', 'GET', `c1/article/${draft.id}`)).status).toBe(404)

  const post = (await switchTo('u3', draft, 'publish')).data as Article
  // Publishing counts as a change, so a copy held since the draft is outdated afterwards.
  expect(post.lastModified > draft.lastModified).toBe(true)
  expect((await badges('u5'))[0]).toContain(post.id)
  expect((await badges('u3'))[0]).not.toContain(post.id)

  const comments = `c1/article/${post.id}/comment`
  const comment = (await content('u4', 'POST', comments, { userId: 'u4', text: '<p>Hi</p>' })).data as Comment
  const reaction = { userId: 'u4', reactionType: 'LIKE', enabled: true }
  // The like is sent twice with the same state. It has to be set and not toggled, and u3 must get
  // a single badge for it, as the check of exactly one string below demands.
  for (let times = 0; times < 2; times++) await content('u4', 'PUT', `c1/article/${post.id}/reaction`, reaction)
  const seen = (await content('u4', 'GET', `c1/article/${post.id}`)).data as Article
  expect(seen).toMatchObject({ countComments: 1, notificationActive: true, userReactionTypes: ['LIKE'] })
  expect(seen.userReactionTypesDetails).toEqual({ LIKE: [{ userId: 'u4' }] })
  expect((await badges('u3')).slice(1)).toMatchObject([[comment.commentId], [expect.any(String)]])
  expect((await content('u5', 'GET', 'latest')).data.latest.c1).toMatchObject({ comment: { text: '<p>Hi</p>' } })

  // A like is no change of a comment's text.
  const liked = (await content('u3', 'PUT', `${comments}/${comment.commentId}/reaction`, { ...reaction, userId: 'u3' }))
    .data
  // Both moments equal that of the creation, so a liked comment does not look edited.
  expect(liked).toMatchObject({ createdAt: comment.createdAt, lastModified: comment.createdAt })
  await content('u4', 'PUT', `c1/article/${post.id}/reaction`, { ...reaction, enabled: false })
  // Once u4 has taken the like back, nothing is left for u3. The like that u3 gave to the comment
  // of u4 makes no badge for u3.
  expect((await badges('u3'))[2]).toEqual([])

  expect((await content('u3', 'DELETE', `c1/article/${post.id}`)).status).toBe(204)
  expect([(await badges('u5'))[0], (await badges('u3'))[1]].flat()).not.toContain(post.id)
  // Deleting the post has to take the badge for its comment along, or u3 would keep a number that
  // leads nowhere.
  expect((await badges('u3'))[1]).toEqual([])
})

test('comments that have been switched off are handed out no more, neither counted nor the newest of their channel', async () => {
  const { id } = await publish('u3', 'c1', 'New', { commentAllowed: true })
  await content('u4', 'POST', `c1/article/${id}/comment`, { userId: 'u4', text: '<p>Hm</p>' })
  const newest = async () => (await content('u5', 'GET', 'latest')).data.latest.c1
  expect(await newest()).toMatchObject({ comment: { text: '<p>Hm</p>' } })
  // Read again after publishing and commenting, so that the PUT carries a current lastModified and
  // is not refused as outdated.
  const post = (await content('u3', 'GET', `c1/article/${id}`)).data as Article
  await content('u3', 'PUT', `c1/article/${id}`, { ...post, commentAllowed: false })
  // The comment was the newest thing in the channel. Once comments are off, the post itself takes
  // that place and counts none, although its comment has not been deleted.
  expect(await newest()).toMatchObject({ article: { id, countComments: 0 } })
  expect((await content('u4', 'GET', `c1/article/${id}/comment`)).data).toEqual([])
})

test('who writes in a channel learns who has read a post since it came out, but for deleted people', async () => {
  const draft = await write('u3', 'c1')
  const { id } = draft
  // Read before the post came out, so u2 must be missing from the readers below.
  await content('u2', 'PUT', `c1/article/${id}/read`, { userId: 'u2' })
  await switchTo('u3', draft, 'publish')
  for (const userId of ['u4', 'u5']) await content(userId, 'PUT', `c1/article/${id}/read`, { userId })
  const readersFor = async (userId: string) =>
    ((await content(userId, 'GET', `c1/article/${id}`)).data as Article).userReadDetails
  // A mere reader learns of nobody else, while the author gets both in the order in which they
  // have read.
  expect(await readersFor('u4')).toEqual([{ userId: 'u4' }])
  expect(await readersFor('u3')).toEqual([{ userId: 'u4' }, { userId: 'u5' }])
  await call('u1', 'DELETE', 'user/v1/u5/profile')
  expect(await readersFor('u3')).toEqual([{ userId: 'u4' }])
  // A slip is corrected at once; last week's menu comes out with this week's dishes.
  for (const [minutes, readers] of [
    [10, [{ userId: 'u4' }]],
    [7 * 1440, []],
  ] as const) {
    // The clock moves on from where it stands. Withdrawn and published again ten minutes later,
    // the post keeps its reader; after another 7 * 1440 minutes, a week, it starts with none.
    await server.cause('clock', { minutes })
    await switchTo('u3', draft, 'publish', false)
    await switchTo('u3', draft, 'publish')
    expect(await readersFor('u3')).toEqual(readers)
  }
})

test("the files of a post that doesn't say who has written it don't say so either, but to those who write there", async () => {
  const file = await uploadTo('u3', 'document/v1/channel/c1/article/user/u3/multipart')
  // The post names the file but hides its author. Without care the metadata of the file would
  // still tell who has uploaded it.
  const { id } = await publish('u3', 'c1', 'Text', {
    showAuthorEnabled: false,
    languagesDocumentGalleryIds: { en: [file] },
  })
  const uploaderFor = async (userId: string) =>
    (await call(userId, 'GET', `document/v1/channel/c1/article/gallery/${file}/metadata`)).data.documentMetadata
      .uploadBy
  // The reader u4 gets the placeholder, while u2 and u1, who may write in the channel, see the
  // name. Promise.all keeps the order of the ids, whichever answer comes first.
  expect(await Promise.all(['u4', 'u2', 'u1'].map(uploaderFor))).toEqual(['unknown', 'u3', 'u3'])
  // Readers can ask as visitors do.
  await content('u1', 'PUT', `c1/article/${id}/public`, { enabled: true })
  const { data } = await server.ask(`/service/document/v1/channel/c1/article/gallery/${file}/metadata/public`)
  expect(data.documentMetadata.uploadBy).toBe('unknown')
})

test("the news of a post that doesn't say who has written it name nobody, and reach all but the writer", async () => {
  const post = await publish('u3', 'c1', 'Text', { showAuthorEnabled: false })
  const newsOf = async (userId: string) => (await call(userId, 'GET', `badge/v1/user/${userId}/history`)).data.badges[0]
  // The writer may have no news at all, hence the optional access. The newest entry is the first
  // one.
  expect((await newsOf('u3'))?.id).not.toBe(post.id)
  expect(await newsOf('u5')).toMatchObject({ type: 'articlePublished', id: post.id })
  // The field has to be missing altogether; an empty one would tell readers that something is
  // being withheld.
  expect(await newsOf('u5')).not.toHaveProperty('originatorUserId')
})

test('a post or comment that is sent again after a lost answer is there once', async () => {
  const first = await write('u3', 'c1', 'Firts', { cmId: '7' })
  // As long as it is a draft, a second creation with the same cmId replaces the text and keeps the
  // id.
  expect(await write('u3', 'c1', 'First', { cmId: '7' })).toMatchObject({
    id: first.id,
    languages: texts('First').languages,
  })
  const post = (await switchTo('u3', first, 'publish')).data as Article
  const { commentAllowed } = post // others can have set it since
  // The text is the same but the setting is reversed. A late repeat finds the published post and
  // has to return it as it is, without touching what may have been set since.
  const again = await write('u3', 'c1', 'First', { cmId: '7', commentAllowed: !commentAllowed })
  expect(again).toMatchObject({ id: post.id, commentAllowed })
  // It has readers now: other words are another post, as are those of others.
  expect((await write('u3', 'c1', 'Second', { cmId: '7' })).id).not.toBe(post.id)
  // A cmId counts per writer: the same number and text from u2 make a post of their own.
  expect((await write('u2', 'c1', 'First', { cmId: '7' })).id).not.toBe(post.id)

  const comment = (text: string) =>
    content('u4', 'POST', `c1/article/${post.id}/comment`, { userId: 'u4', text, cmId: '7' })
  // A comment has readers from the start, so it behaves like a published post: the repeated Hi is
  // dropped, but Hello under the same cmId is a new comment.
  for (const text of ['Hi', 'Hi', 'Hello']) await comment(text)
  const { data } = await content('u4', 'GET', `c1/article/${post.id}/comment`)
  expect((data as Comment[]).map(({ text }) => text)).toEqual(['Hi', 'Hello'])
})

// Those who can't see a channel get 404, and so does a post under the wrong channel. Those who see
// it but lack the right get 400. An owner may delete the comment of another but not rewrite it,
// and an author may confirm that a post is public though not make it so.
test.each<[string, string, string, string, object, number]>([
  ['a reader writes in the news', 'u4', 'POST', 'c1/article', texts('x'), 400],
  ['a reader writes on the pinboard', 'u4', 'POST', 'c2/article', texts('x'), 200],
  ['an outsider reads', 'u2', 'GET', 'c3/article/published?fetchSize=5', {}, 404],
  ['an outsider writes', 'u2', 'POST', 'c3/article', texts('x'), 404],
  ['a reader changes a post', 'u4', 'PUT', 'c1/article/c1a25', texts('x'), 400],
  ['another author changes a post', 'u2', 'PUT', 'c1/article/c1a25', texts('x'), 200],
  ['a reader withdraws a post', 'u4', 'PUT', 'c1/article/c1a25/publish', { enabled: false }, 400],
  ['an author pins', 'u3', 'PUT', 'c1/article/c1a25/pin', { enabled: true }, 400],
  ['an owner pins', 'u1', 'PUT', 'c1/article/c1a25/pin', { enabled: true }, 200],
  ['an author opens a post to visitors', 'u3', 'PUT', 'c1/article/c1a25/public', { enabled: true }, 400],
  ['an author confirms a public post', 'u3', 'PUT', 'c1/article/c1a20/public', { enabled: true }, 200],
  ['somebody reads for another', 'u4', 'PUT', 'c1/article/c1a25/read', { userId: 'u5' }, 400],
  ['somebody likes for another', 'u4', 'PUT', 'c1/article/c1a25/reaction', { userId: 'u5', reactionType: 'LIKE' }, 400],
  [
    'somebody changes the comment of another',
    'u1',
    'PUT',
    'c1/article/c1a25/comment/c1k5',
    { userId: 'u1', text: 'x' },
    400,
  ],
  ['a reader deletes the comment of another', 'u4', 'DELETE', 'c1/article/c1a25/comment/c1k5/user/u4', {}, 400],
  ['an owner deletes the comment of another', 'u1', 'DELETE', 'c1/article/c1a25/comment/c1k5/user/u1', {}, 204],
  ['a post under the wrong channel', 'u4', 'GET', 'c2/article/c1a25', {}, 404],
  ['a member makes a channel', 'u3', 'POST', '', { names: { en: 'x' } }, 400],
  ['an author changes the channel', 'u3', 'PUT', 'c1', { names: { en: 'x' } }, 400],
  ['a member lists all channels', 'u3', 'GET', 'admin', {}, 400],
])('%s', async (_case, userId, method, path, body, status) => {
  // A GET goes without the body of its row, which is there just to fill the tuple.
  expect((await content(userId, method, path, method === 'GET' ? undefined : body)).status).toBe(status)
})

test('a former author publishes nothing more, neither as a new post nor in one that is out', async () => {
  const draft = await write('u3', 'c1')
  const posts = [
    await publish('u3', 'c1'),
    await publish('u3', 'c1', 'Later', { publishedScheduledStart: clockIn('UTC', 3 * 24 * 60) }),
  ]
  const rewrite = async (userId: string, { id }: Article) =>
    (await content(userId, 'PUT', `c1/article/${id}`, texts('Rewritten'))).status
  expect(posts.map(({ scheduledEnabled }) => scheduledEnabled)).toEqual([false, true])
  const channel = ((await content('u1', 'GET', 'admin')).data as Channel[]).find(({ id }) => id === 'c1')
  // The channel is sent back whole with u2 as the only author named, which takes the right from
  // u3.
  await content('u1', 'PUT', 'c1', { ...channel, authorRestriction: { userIds: ['u2'], userGroupIds: [] } })
  expect((await switchTo('u3', draft, 'publish')).status).toBe(400)
  expect(await published('u4')).not.toContain(draft.id)
  // The draft may still be changed, since it reaches no reader. In the published post and in the
  // planned one, new words would reach readers without a further step, so both are refused.
  expect(await Promise.all([draft, ...posts].map((post) => rewrite('u3', post)))).toEqual([200, 400, 400])
  expect(await rewrite('u2', posts[0]!)).toBe(200)
})

test('paging brings each post once and in order, also when the last one goes meanwhile', async () => {
  const all = await published('u4')
  // Pinned before the two later posts are written. By date it would come after them, so its first
  // place below is due to the pin alone.
  const pinned = await publish('u3', 'c1', 'old but pinned')
  await switchTo('u1', pinned, 'pin')
  for (const heading of ['one', 'two'])
    await server.cause('act', { action: 'post', userId: 'u3', channelId: 'c1', heading })
  const wanted = await published('u4')
  expect(wanted[0]).toBe(pinned.id)
  // With the order set aside, the list holds each of the earlier posts once, and besides them
  // nothing but new ones.
  expect(wanted.toSorted()).toEqual([...all, ...wanted.filter((id) => !all.includes(id))].toSorted())

  const found: string[] = []
  // The first value only gets the loop going; an empty page ends it.
  for (let page = ['start']; page.length;) {
    const from = found.length ? `&fromArticleId=${found.at(-1)}` : ''
    page = await listed('u4', `c1/article/published?fetchSize=4${from}`)
    found.push(...page)
    // The fourth post is deleted right after the first page, and the next request names it as the
    // place to go on from. Paging must still find that place, neither starting over nor skipping a
    // post.
    if (found.length === 4) await content('u1', 'DELETE', `c1/article/${found[3]}`)
  }
  expect(found).toEqual(wanted)
})

test('a channel with an order keeps it, numbered from 1', async () => {
  const before = await published('u4', 'c3')
  const added = await publish('u1', 'c3')
  expect(await published('u4', 'c3')).toEqual([...before, added.id])
  // Puts the new post, which had joined at the end, in front of the others. Positions start at 1,
  // not at 0.
  const order = [added.id, ...before].map((articleId, index) => ({ articleId, position: index + 1 }))
  server.tenant().users.get('u4')!.admin = true // who needn't write in the channel
  await content('u4', 'PUT', 'c3/article/order', { channelArticleOrders: order })
  await switchTo('u1', { ...added, id: before[0]! }, 'publish', false)
  const posts = (await content('u4', 'GET', 'c3/article/published?fetchSize=99')).data as Article[]
  expect(posts.map(({ id }) => id)).toEqual([added.id, ...before.slice(1)])
  // With one post withdrawn the numbers close up: they run from 1 without a gap and are not those
  // that were sent.
  expect(posts.map(({ position }) => position)).toEqual(posts.map((_post, index) => index + 1))

  // Those that were withdrawn for a correction come back to their places.
  await switchTo('u1', { ...added, id: before[1]! }, 'publish', false)
  // By now the first two of the former list are both withdrawn. Each has to return to its place
  // behind the added post, instead of joining at the end like a new one.
  for (const id of before.slice(0, 2)) await switchTo('u1', { ...added, id }, 'publish')
  expect(await published('u4', 'c3')).toEqual([added.id, ...before])
})

test('posts come and go, and highlights end, by the clock of the writer', async () => {
  // These are times as a clock in Tokyo shows them. They mean the right moment only together with
  // publishTimezone, which is sent along.
  const inZone = (minutes: number) => clockIn('Asia/Tokyo', minutes)
  const dates = {
    publishedScheduledStart: inZone(30),
    publishedScheduledEnd: inZone(90),
    publishTimezone: 'Asia/Tokyo',
  }
  const post = await publish('u3', 'c1', 'Later', dates)
  expect(post).toMatchObject({ published: false, scheduledEnabled: true })
  // The highlight ends at minute 60, between the start at 30 and the end at 90. The clock then
  // goes to 35, 65 and 95, one step past each of these limits.
  await content('u1', 'PUT', `c1/article/${post.id}/accentuate`, { enabled: true, accentuateScheduledEnd: inZone(60) })
  const states = async () => {
    const { data } = await content('u3', 'GET', `c1/article/${post.id}`)
    return [data.published, data.accentuateEnabled]
  }
  // A highlight is already set while the post still waits.
  expect(await states()).toEqual([false, true])
  await server.cause('clock', { minutes: 35 })
  expect(await states()).toEqual([true, true])
  expect((await badges('u4'))[0]).toContain(post.id)
  await server.cause('clock', { minutes: 30 })
  expect(await states()).toEqual([true, false])
  await server.cause('clock', { minutes: 30 })
  expect(await states()).toEqual([false, false])
  // When its time is over, the post goes back to the drafts of its writer and is not deleted.
  expect(await listed('u3', 'c1/article/draft')).toContain(post.id)
})

test('a planned post without a time zone waits on when colleagues elsewhere sign in', async () => {
  const { users } = server.tenant()
  users.get('u3')!.timezone = 'Europe/Berlin'
  // An hour ahead in Berlin. The same time of day has already passed in Tokyo, which is at least
  // seven hours further on, so reading it by the clock of u1 or u2 would publish the post at once.
  const start = clockIn('Europe/Berlin', 60)
  const { id } = await publish('u3', 'c1', 'Later', { publishedScheduledStart: start })
  for (const userId of ['u1', 'u2']) users.get(userId)!.timezone = 'Asia/Tokyo' // where that hour is over
  await server.cause('clock', { minutes: 2 })
  const { data } = await content('u3', 'GET', `c1/article/${id}`)
  // Two of the sixty minutes have gone, so the post waits. It has kept the zone of its writer
  // although none was sent with it.
  expect(data).toMatchObject({ published: false, publishTimezone: 'Europe/Berlin' })
})

test('a file is seen with the post that has it, and nobody gets it by naming it elsewhere', async () => {
  const galleryId = await uploadTo('u3', 'document/v1/channel/c2/article/user/u3/multipart')
  const files = { languagesDocumentGalleryIds: { en: [galleryId] } }
  const draft = await write('u3', 'c2', 'With file', files)
  const open = async (userId: string, end = '') =>
    (await call(userId, 'GET', `document/v1/channel/c2/article/gallery/${galleryId}${end}`)).status
  expect(await open('u4')).toBe(404)
  // The file belongs to u3, so the post of u4 is saved without it and without an error. Otherwise
  // naming a file in a post of one's own would open it.
  expect((await write('u4', 'c2', 'Mine', files)).languagesDocumentGalleryIds).toEqual({ en: [] })
  expect(await open('u4')).toBe(404)

  await switchTo('u3', draft, 'publish')
  // Publishing opens the file to readers of the channel, but not to visitors. For them the post
  // itself has to be made public first.
  expect([await open('u4'), await open('', '/public')]).toEqual([200, 404])
  await switchTo('u1', draft, 'public')
  expect(await open('', '/public')).toBe(200)
  const visitors = (await content('', 'GET', 'article/public?fetchSize=100')).data as Article[]
  expect(visitors.find(({ id }) => id === draft.id)).toMatchObject({
    userReadDetails: [],
    channelNames: { en: 'Pinboard' },
  })

  await content('u3', 'DELETE', `c2/article/${draft.id}`)
  // With its post the file is gone even for the one who uploaded it, and the public address ends
  // too.
  expect([await open('u3'), await open('', '/public')]).toEqual([404, 404])
})

test('rights for a new channel come with the next answer, and end with it', async () => {
  const channel = { names: { en: 'Crew' }, articleCommentAllowed: true, readerRestriction: { userIds: ['u4'] } }
  const made = await content('u1', 'POST', '', channel)
  const { id } = made.data as Channel
  const owned = await content('u1', 'PUT', `${id}/owner`, { userId: 'u1' })
  expect((await content('u1', 'PUT', `${id}/owner`, { userId: 'u7' })).status).toBe(404) // was deleted
  // An answer brings a token when rights have changed. If this one has none, a new token shows the
  // rights as they stand now.
  expect(claimsIn(owned.token ?? tokenOf('u1')).permissions).toContain(`CO#${id}`)
  // Kept until the reader has been removed, so that the test can see what the next answer makes of
  // an outdated token.
  const reader = await server.signIn('tom')
  expect(claimsIn(reader).permissions).toContain(`CV#${id}`)

  await publish('u1', id)
  expect((await badges('u4', id))[0]).toHaveLength(1)
  await content('u1', 'PUT', id, { ...owned.data, readerRestriction: { userIds: [] } })
  // The old token still claims the right to read. The answer replaces it with one that doesn't,
  // and already leaves the channel out of the badges.
  const { token, data } = await server.ask('/service/badge/v1/user/u4', { token: reader })
  expect(claimsIn(token).permissions).not.toContain(`CV#${id}`)
  expect(data.channelBadges).not.toHaveProperty(id)
  expect((await content('u1', 'DELETE', id)).status).toBe(204)
})

test('whoever a channel does not name reads there what visitors read, and nothing about people', async () => {
  const channel = channelsOf(server.tenant()).get('c1')!
  for (const role of ['readerRestriction', 'authorRestriction', 'ownerRestriction'] as const)
    channel[role] = { userIds: ['u1'], userGroupIds: [] }
  // Makes sure that the channel has nothing for visitors at first. One public post in the demo
  // data would be enough to show the channel to u4.
  for (const post of postsOf(server.tenant()).values()) post.publicEnabled = false
  const seesChannel = async () => ((await content('u4', 'GET', 'user')).data as Channel[]).find(({ id }) => id === 'c1')
  const { id } = await publish('u1', 'c1', 'Open day')
  // This second post stays internal and must not appear in the lists below, even though its
  // channel becomes visible.
  await publish('u1', 'c1', 'Budget')
  await content('u1', 'POST', `c1/article/${id}/comment`, { userId: 'u1', text: 'Among ourselves', cmId: '1' })
  expect([await seesChannel(), (await content('u4', 'GET', `c1/article/${id}`)).status]).toEqual([undefined, 404])

  await switchTo('u1', { id, channelId: 'c1' } as Article, 'public')
  const noPeople = { userIds: [], userGroupIds: [] }
  // Shows that there are descriptions to hide; without them the empty object below would prove
  // nothing.
  expect(channel.descriptions).not.toEqual({})
  const seenChannel = await seesChannel()
  expect(seenChannel).toMatchObject({ readerRestriction: noPeople, ownerRestriction: noPeople })
  expect(seenChannel?.descriptions).toEqual({})
  const stream = await content('u4', 'PUT', 'article/search', { channelIds: ['c1'], fetchSize: 99 })
  // The same post is fetched alone and through the search, since both ways have to hide the author
  // and the comments. Exactly two results also show that the internal post is not in the stream.
  const seen = [(await content('u4', 'GET', `c1/article/${id}`)).data, ...(stream.data as Article[])]
  const isShown = { id, authorUserId: 'unknown', countComments: 0, commentAllowed: false, reactionAllowed: false }
  expect(seen).toEqual([expect.objectContaining(isShown), expect.objectContaining(isShown)])
  expect(await published('u4')).toEqual([id])
  const refused = [
    content('u4', 'GET', `c1/article/${id}/comment`),
    content('u4', 'POST', `c1/article/${id}/comment`, { userId: 'u4', text: 'Me, too' }),
    content('u4', 'PUT', `c1/article/${id}/reaction`, { userId: 'u4', enabled: true, reactionType: 'LIKE' }),
    content('u4', 'POST', 'c1/article', texts('Mine')),
  ]
  // Comments, likes and posts answer 404 and not 400, as if these parts of the channel did not
  // exist for u4. Marking the post as read is still accepted.
  expect((await Promise.all(refused)).map(({ status }) => status)).toEqual([404, 404, 404, 404])
  expect((await content('u4', 'PUT', `c1/article/${id}/read`, { userId: 'u4' })).status).toBe(200)
})
