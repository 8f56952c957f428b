// @vitest-environment node
import { afterAll, beforeAll, expect, it, test } from 'vitest'
import type { ServerDocument } from '@/document/data/DocumentMetadata'
import { issueToken } from '../frame/tokens'
import { startTestServer } from '../testClient'

/**
 * One server serves all tests here, and what a test changes stays for those after it. That is why
 * some put things back at their end.
 */
let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => {
  server = await startTestServer({ testSwitches: true })
})
afterAll(() => server.stop())

/**
 * Issues the token directly, without a login; the user must exist in the demo tenant.
 */
const tokenOf = (userId: string) => {
  const tenant = server.tenants.get('tellimora')!
  return issueToken(tenant, tenant.users.get(userId)!)
}

/**
 * An empty userId stands for a visitor, who sends no token.
 */
const call = (userId: string, path: string, method?: string, body?: unknown) =>
  server.ask(`/service/${path}`, { method, body, token: userId ? tokenOf(userId) : undefined })

/**
 * Gives the bare response, for tests that look at status, headers or bytes.
 */
const load = (userId: string, path: string, headers: Record<string, string> = {}) =>
  fetch(`${server.origin}/service/document/v1/${path}`, {
    headers: { 'X-TENANT-KEY': 'tellimora', ...(userId ? { 'X-AUTH-TOKEN': tokenOf(userId) } : {}), ...headers },
  })

/**
 * Sends the file name URI-encoded, as a form field's file name isn't reliable for umlauts. No
 * Content-Type is set, because fetch has to add the boundary of the form itself. After a refusal
 * only the status is of use.
 */
async function upload(userId: string, path: string, file: File, meta?: object) {
  const body = new FormData()
  body.append('file', file, encodeURIComponent(file.name))
  if (meta) body.append('meta', JSON.stringify(meta))
  const headers = { 'X-TENANT-KEY': 'tellimora', ...(userId ? { 'X-AUTH-TOKEN': tokenOf(userId) } : {}) }
  const response = await fetch(`${server.origin}/service/document/v1/${path}`, { method: 'POST', headers, body })
  const answer = (await response.json()) as { documentMetadata: ServerDocument }
  return { status: response.status, document: answer.documentMetadata }
}

/**
 * Hand the lastUpdate of one answer to the next call to get only what has changed since.
 */
const feed = async (userId: string, mark = '') => {
  const { data } = await call(userId, `document/v1/user/${userId}?lastUpdate=${mark}`)
  const { lastUpdate, documentMetadata } = data as { lastUpdate: string; documentMetadata: ServerDocument[] }
  return { lastUpdate, documents: documentMetadata, ids: documentMetadata.map(({ galleryId }) => galleryId) }
}

/**
 * 'Hello' makes the contentSize of 5 that is expected below; the umlauts and the percent sign try
 * the encoding of the name.
 */
const note = (text = 'Hello') => new File([text], 'Grüße 100%.txt', { type: 'text/plain' })

it('takes a file into a chat, tells the others once it is sent, and forgets it again', async () => {
  // The mark is taken before the upload, so later feeds with it leave out what was there before.
  const { lastUpdate } = await feed('u4')
  // Counts u4's badges in the group as [messages, documents]; a missing list counts as 0.
  const newsOfOther = async () => {
    const { messageNew, galleryDocumentNew } = (await call('u4', 'badge/v1/user/u4')).data.badges.g1
    return [messageNew, galleryDocumentNew].map((list) => list?.values.length ?? 0)
  }
  // The demo may have unread messages already, so later numbers are relative to this one.
  const [messages = 0] = await newsOfOther()
  const meta = { important: true, comment: 'Please', reminders: [{ hours: 2 }] }
  const { document } = await upload('u5', 'group/g1/message/gallery/user/u5/multipart', note(), meta)
  const expected = { type: '', groupId: 'g1', filename: 'Grüße 100%.txt', contentSize: 5, important: true }
  expect(document).toMatchObject({ ...expected, currentUserRead: true, firstLevelName: { en: 'Project Harbour' } })
  const { galleryId } = document
  const name = (userId: string, cmId: number, id = galleryId) =>
    call(userId, 'message/v1/group/g1', 'POST', { cmId, content: '', documentEmbeddedGalleryIds: [id] })

  // The message itself arrives, but naming somebody else's file doesn't release it: u4 gets
  // neither feed entry nor file. The uploader can load it, yet has it in no list.
  await name('u2', 1) // not the uploader
  expect((await feed('u4', lastUpdate)).ids).toEqual([])
  expect((await load('u4', `group/g1/gallery/${galleryId}`)).status).toBe(404)
  expect((await feed('u5')).ids).not.toContain(galleryId)
  expect((await load('u5', `group/g1/gallery/${galleryId}`)).status).toBe(200)
  expect(await newsOfOther()).toEqual([messages + 1, 0])

  // The same cmId as u2's message, but from another person, so it counts as a new message:
  // messages + 2.
  await name('u5', 1)
  const next = await feed('u4', lastUpdate)
  expect(next.documents).toMatchObject([{ ...expected, currentUserRead: false }])
  expect(await newsOfOther()).toEqual([messages + 2, 1])
  // Sent without meta and so not important, which leaves the document count at 1.
  const plain = await upload('u5', 'group/g1/message/gallery/user/u5/multipart', note())
  await name('u5', 2, plain.document.galleryId)
  expect(await newsOfOther()).toEqual([messages + 3, 1]) // the message tells of a file that nobody has to open

  const place = `document/v1/group/g1/gallery/${galleryId}`
  // u2 may not delete another's file, while u1 may.
  expect((await call('u2', `${place}/user/u2`, 'PUT', { markedAsTrash: true })).status).toBe(400)
  expect((await call('u1', `${place}/user/u1`, 'PUT', { markedAsTrash: true })).status).toBe(204)
  expect((await load('u4', `group/g1/gallery/${galleryId}`)).status).toBe(404)
  // The feed has to name the deleted file once more, marked as trash, or clients that hold it
  // would go on showing it.
  expect((await feed('u4', next.lastUpdate)).documents).toContainEqual(
    expect.objectContaining({ galleryId, markedAsTrash: true }),
  )
  // Only the document's badge goes; the three messages still count.
  expect(await newsOfOther()).toEqual([messages + 3, 0])
})

it('the feed tells a newcomer everything, and others only what is new', async () => {
  const first = await feed('u9')
  expect(first.ids).toEqual([])
  const members = server.tenants.get('tellimora')!.groups.get('g1')!.readerRestriction.userIds
  // Changes the stored list directly, so gd1 itself stays as it was. The feed must send it because
  // u9 has become a reader, though it is older than the mark.
  members.push('u9')
  const joined = await feed('u9', first.lastUpdate)
  // Taken back before the checks, so that a failing one doesn't leave u9 in the group.
  members.pop()
  expect(joined.ids).toContain('gd1')
  expect((await feed('u9', joined.lastUpdate)).ids).toEqual([])
})

it('who becomes an owner of the group learns who has opened its documents', async () => {
  const { readerRestriction, ownerRestriction } = server.tenant().groups.get('g1')!
  // Sends the readers along unchanged, so that only the owners differ.
  const setOwners = (userIds: string[]) =>
    call('u1', 'group/v1/g1/member/restriction', 'PUT', { readerRestriction, ownerRestriction: { userIds } })
  const readsIn = ({ documents }: Awaited<ReturnType<typeof feed>>) =>
    documents.find(({ galleryId }) => galleryId === 'gd1')?.reads
  const asMember = await feed('u4')
  await setOwners([...ownerRestriction.userIds, 'u4'])
  const asOwner = await feed('u4', asMember.lastUpdate)
  // The former owners are restored before anything is checked, for the sake of later tests.
  await setOwners(ownerRestriction.userIds)
  // As a member, u4 gets an empty list. As an owner, u4 gets gd1 again with its three readers,
  // though the document hasn't changed since the mark.
  expect([readsIn(asMember), readsIn(asOwner)]).toEqual([[], ['u1', 'u2', 'u3'].map((userId) => ({ userId }))])
})

it('loading a whole file marks it as opened; a preview does not', async () => {
  // Reads u4's own mark on gd1 from the list of the group.
  const read = async () => {
    const { data } = await call('u4', 'document/v1/group/g1/gallery/metadata')
    return (data.documentMetadata as ServerDocument[]).find(({ galleryId }) => galleryId === 'gd1')!.currentUserRead
  }
  // Asking with a size fetches a preview, which must leave the mark as it was.
  await load('u4', 'group/g1/gallery/gd1?size=410')
  expect(await read()).toBe(false)
  // The whole list is compared, so gd1 must be the only important unread document. This relies on
  // the first test having deleted its important upload.
  const unread = (await call('u4', 'content/v1/search/document/important/unread')).data
  expect(unread).toMatchObject([{ galleryId: 'gd1', meta: { important: true, currentUserRead: false } }])
  await load('u4', 'group/g1/gallery/gd1/stream')
  expect(await read()).toBe(true)
  expect((await call('u4', 'content/v1/search/document/important/unread')).data).toEqual([])

  // u1 takes back u4's mark, and the check after the tick for u5 shows that u4 stays unread.
  const answer = await call('u1', 'document/v1/group/g1/gallery/gd1/read', 'PUT', { userId: 'u4', read: false })
  expect(answer.data.documentMetadata.reads).not.toContainEqual({ userId: 'u4' })
  const tick = () => call('u1', 'document/v1/group/g1/gallery/gd1/read', 'PUT', { userId: 'u5', read: true })
  const told = await tick()
  expect(await read()).toBe(false)
  const readOf = (reads: { userId: string }[]) => reads.find(({ userId }) => userId === 'u5')
  // byUserId tells that u1 has ticked this for u5.
  expect(readOf(told.data.documentMetadata.reads)).toEqual({ userId: 'u5', byUserId: 'u1' })
  await load('u5', 'group/g1/gallery/gd1/stream') // what people have done themselves counts more than another's word
  await tick() // in a list that was opened before
  const { documents } = await feed('u1')
  // Without byUserId: u5 has opened it in person, and the second tick must not write u1 over that.
  expect(readOf(documents.find(({ galleryId }) => galleryId === 'gd1')!.reads!)).toEqual({ userId: 'u5' })
})

it('reminds those who have not opened an important document', async () => {
  const reminders = async (userId: string) =>
    (await call(userId, `badge/v1/user/${userId}`)).data.badges.g1.galleryDocumentUnread?.values ?? []
  // Due in five hours, with reminders four hours before and one hour after, that is one hour and
  // six hours from now.
  const dueDate = new Date(Date.now() + 5 * 3_600_000).toISOString()
  const meta = { important: true, dueDate, reminders: [{ hours: 4 }, { hours: -1 }] }
  await call('u1', 'document/v1/group/g1/gallery/gd2', 'PUT', { name: 'List.docx', meta })
  // The path leads out of /service. Minutes add up: after 30 no reminder is due, after 30 + 60 =
  // 90 the first is, and the second is still far off.
  await call('', '../test/clock', 'POST', { minutes: 30 })
  expect(await reminders('u4')).toEqual([])
  await call('', '../test/clock', 'POST', { minutes: 60 })
  // The reminder names the uploader u3 as its origin, although u1 has set the due date.
  expect(await reminders('u4')).toMatchObject([{ id: 'gd2', originatorUserId: 'u3' }])
  expect(await reminders('u3')).toEqual([]) // has uploaded it
  // Switching the document off must also take away a reminder that was already given.
  await call('u1', 'document/v1/group/g1/gallery/gd2/active', 'PUT', { enabled: false })
  expect(await reminders('u4')).toEqual([])
  // Undoes the 90 minutes, so that later tests run at the usual time.
  await call('', '../test/clock', 'POST', { minutes: -90 })
})

// The video has 20082 bytes, numbered 0 to 20081. From 20000 on there are 82 left, '-5' means the
// last five, and a start at 20082 is just past the end and gives 416. A range in an unknown unit
// is ignored, so the whole file comes with 200.
test.each([
  ['bytes=0-9', 206, 'bytes 0-9/20082', 10],
  ['bytes=20000-', 206, 'bytes 20000-20081/20082', 82],
  ['bytes=-5', 206, 'bytes 20077-20081/20082', 5],
  ['bytes=20082-', 416, 'bytes */20082', 0],
  ['lines=1-2', 200, null, 20082],
])('a player asks for %s', async (range, status, contentRange, length) => {
  const response = await load('u4', 'group/g1/gallery/gd4/stream?size=410', { Range: range })
  const bytes = await response.arrayBuffer()
  expect([response.status, response.headers.get('Content-Range'), bytes.byteLength]).toEqual([
    status,
    contentRange,
    length,
  ])
})

// Files that a signed-in person may not have give 404, as if they didn't exist; a visitor at the
// inner address gets 401. Rows without a type expect a refusal, which comes as JSON.
test.each([
  ['a member', 'u4', 'group/g1/gallery/gd3?size=410', 200, 'image/jpeg'],
  ['somebody else', 'u20', 'group/g1/gallery/gd3', 404],
  ['another group', 'u4', 'group/g2/gallery/gd3', 404],
  ['an infected file', 'u4', 'group/g1/gallery/gd7', 404],
  ['a deleted file', 'u4', 'group/g1/gallery/gdgone', 404],
  ['a public address of a group', 'u4', 'group/g1/gallery/gd3/stream/public', 404],
  ['a visitor with a public post', '', 'channel/c1/article/gallery/cd1/stream/public', 200, 'application/pdf'],
  ['a visitor at the inner address', '', 'channel/c1/article/gallery/cd1/stream', 401],
  ['a personal document', 'u4', 'dispatch/document/pd2', 200, 'application/pdf'],
  ['the personal document of somebody else', 'u2', 'dispatch/document/pd2', 404],
  ['a group document as a personal one', 'u4', 'dispatch/document/gd1', 404],
])('who gets a file: %s', async (_case, userId, path, status, type = 'application/json') => {
  const response = await load(userId, path)
  expect([response.status, response.headers.get('Content-Type')]).toEqual([status, type])
})

it('takes files into channels and forms, from visitors only where forms are public', async () => {
  // A real picture from the demo, since the server is to report its width.
  const image = new File([new Uint8Array(await (await load('u4', 'group/g1/gallery/gd3')).arrayBuffer())], 'a.jpg', {
    type: 'image/jpeg',
  })
  const { document } = await upload('u4', 'channel/c1/article/user/u4/multipart', image)
  expect(document).toMatchObject({ type: 'article', channelId: 'c1', width: expect.any(Number) })
  // Asks for the new image, a PDF of the channel and a file of a group. The PDF is counted in
  // totalDocs but not returned, as the limit for documents is 0; the group's file isn't even
  // counted.
  const body = { galleryIds: [document.galleryId, 'cd1', 'gd1'], fetchLimitImages: 9, fetchLimitDocuments: 0 }
  const { data } = await call('u4', 'document/v1/channel/c1/article/gallery/priority/metadata', 'PUT', body)
  expect(data).toMatchObject({ images: [{ documentMetadata: document }], documents: [], totalDocs: 1, totalVideos: 0 })

  const answer = await upload('', 'template/t3/form/f1/item/i1/multipart/public', note())
  expect(answer.document).toMatchObject({ type: 'form', templateId: 't3', secondLevelKey: 'f1', thirdLevelKey: 'i1' })
  // Template t1 takes nothing from visitors, unlike t3.
  expect((await upload('', 'template/t1/user/unknown/multipart/public', note())).status).toBe(400)
  // A visitor's file is found only under its own form, even by u1. For a file of their own, as
  // below, uploaders get it under another form's address too.
  expect((await load('u4', `template/t3/form/other/item/i1/gallery/${answer.document.galleryId}`)).status).toBe(404)
  expect((await load('u1', `template/t3/form/other/item/i1/gallery/${answer.document.galleryId}`)).status).toBe(404)
  const own = await upload('u4', 'template/t3/form/f1/item/i1/multipart', note())
  expect((await load('u4', `template/t3/form/other/item/i1/gallery/${own.document.galleryId}`)).status).toBe(200)
})

test.each(['channel/c1/article', 'channel/c1/article/comment', 'group/g3/event'])(
  'what was added to %s stands in no list before it is posted',
  async (place) => {
    const { document } = await upload('u4', `${place}/user/u4/multipart`, note())
    const { data } = await call('u4', 'content/v1/search/document')
    // Looks in the search and in the feed, since either could give the file away too early.
    const listed = [...(data as ServerDocument[]).map(({ galleryId }) => galleryId), ...(await feed('u4')).ids]
    // Without this, two empty lists would pass the next check.
    expect(listed).toContain('gd1')
    expect(listed).not.toContain(document.galleryId)
  },
)

it('refuses empty and too large files, and never lets a page or script run here', async () => {
  const place = 'group/g1/message/gallery/user/u4/multipart'
  expect((await upload('u4', place, note(''))).status).toBe(400)
  // Stays at 1 MB for the rest of this file, so a test added below would meet the lower limit.
  server.tenants.get('tellimora')!.properties.maxDocumentUploadSizeInMb = 1
  // One byte above 1 MB, the smallest size that is refused.
  const large = new File([new Uint8Array(1024 * 1024 + 1)], 'a.zip')
  expect((await upload('u4', 'channel/c1/article/user/u4/multipart', large)).status).toBe(413)
  // The last type begins like a video but is XML, which a browser could run as a page; looking at
  // the beginning alone would let it through.
  for (const type of ['text/html', 'text/javascript', 'video/a+xml']) {
    const { document } = await upload('u4', place, new File(['alert(1)'], 'a', { type }))
    const { headers } = await load('u4', `group/g1/gallery/${document.galleryId}`)
    // The metadata keeps the type that was sent, while the download is given out as plain bytes to
    // be saved, with nosniff to keep browsers from guessing a type.
    expect([document.mimeType, headers.get('Content-Disposition')]).toEqual([type, 'attachment'])
    expect([headers.get('Content-Type'), headers.get('X-Content-Type-Options')]).toEqual([
      'application/octet-stream',
      'nosniff',
    ])
  }
})
