// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { postsOfChannel } from '../../../backend/channel/posts'
import { MimeTypeService } from '@/document/data/MimeTypeService'
import * as attachedFiles from '@/document/upload/attachedFiles'
import { transport } from '@/shell/http/transport'
import { newCmId } from '@/shell/http/newCmId'
import type { PopupPromise } from '@/ui/modal/popups'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { ArticleService } from '../ArticleService'
import { mergePost } from '../edit/mergePost'
import { newPost } from '../edit/postForm'
import type { Article } from './Channel'
import { ChannelCacheService } from './ChannelCacheService'
import { ContentDataService } from './ContentDataService'
import { postSending } from './postSending'
import { unsentPosts } from './unsentPosts'

const PICTURE = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg=='

const backend = useBackend(() => {
  ChannelCacheService.start()
  postSending.start()
})
/** The client sets it when it starts. */
let send: typeof transport.send
/**
 * Looked up anew at each call, so no test holds on to a wrapper from an earlier sign-in.
 */
const channel = () => ChannelCacheService.getChannelWrapper('c4')!

beforeEach(async () => {
  // Taken once, before the first test can replace it; later rounds keep this one.
  send ??= transport.send
  // Answers yes to whatever is asked, else a save that asks for confirmation would wait forever.
  vi.spyOn(ZvPopupService, 'confirm').mockReturnValue(Promise.resolve(true) as PopupPromise<boolean>)
  await backend.signInHere('mara')
  // The channels arrive some time after signing in, and `channel()` promises its callers that
  // there is one.
  await vi.waitUntil(channel)
})
afterEach(async () => {
  // The line has to be back first, or a test that ends without it would lose the requests of
  // signing out, too.
  comeBack()
  await backend.signOutHere()
})

/** Loses such requests, or only their answers. */
function lose(requests: RegExp, isTaken = false) {
  // Status 0 stands for a lost line. With `isTaken` the server has done the work and only the
  // sender doesn't know, which is how a second try could make a second post.
  transport.send = async (request) => {
    if (!requests.test(`${request.method} ${request.url}`)) return send(request)
    if (isTaken) await send(request)
    return { status: 0, headers: {} }
  }
}
function comeBack() {
  transport.send = send
  window.dispatchEvent(new window.Event('online'))
}

/**
 * A post passed in keeps its `cmId` and its id, so the result is another version of the same post;
 * without one each call begins a new post with a number of its own.
 */
const written = (heading: string, post: Article = { ...newPost(channel().channel), cmId: newCmId() }): Article => ({
  ...post,
  languages: { en: { heading, subHeading: '', teaserText: '', contentText: '<p>Text</p>' } },
})
const picture = () =>
  attachedFiles.attach({
    fileInfo: MimeTypeService.lookupFileInfo('quay.png'),
    file: `data:image/png;base64,${PICTURE}`,
  })
/**
 * Reads the backend's own data and not through `transport`, so it also works while requests are
 * being lost.
 */
const onServer = (heading: string) =>
  postsOfChannel(backend.tenant(), 'c4').filter(({ languages }) => languages.en?.heading === heading)
const allIsSent = () => vi.waitFor(() => expect(unsentPosts.all()).toEqual([]))

it.each([
  ['the post', /POST .*\/article$/, false],
  ['the answer to the post', /POST .*\/article$/, true],
  ['the picture', /POST .*\/multipart$/, false],
  ['the publication', /\/publish$/, false],
  ['the answer to the publication', /\/publish$/, true],
])('a post comes out once, with its picture, when the line loses %s', async (what, requests, isTaken) => {
  lose(requests, isTaken)
  const saving = ArticleService.save({
    channelWrapper: channel(),
    article: written(what),
    image: picture(),
    publish: true,
  })
  // A lost line is no failure for the writer: the save counts as done, and the post waits among
  // the unsent ones.
  expect(await saving).toEqual({ done: true })
  expect(unsentPosts.all()).toMatchObject([{ isCutOff: true, hasFailed: false }])
  comeBack()
  await allIsSent()
  // The array holds exactly one element, so a post that was created twice fails here.
  expect(onServer(what)).toMatchObject([{ published: true, lastModifiedImage: expect.any(String) }])
})

it.each([
  ['is lost', 0, 0],
  ['is lost after the file', 0, 1],
  ['brings the file to a server that refuses it', 413, 0],
])('a post takes the photos along that were still on their way when the line %s', async (what, status, arrived) => {
  let uploads = 0
  // Only uploads are counted, and the first `arrived` of them pass. With 1, the first file reaches
  // the server and the second is lost; with 0, both are stopped.
  transport.send = async (request) =>
    request.url.endsWith('/multipart') && ++uploads > arrived ? { status, headers: {} } : send(request)
  const files = [picture(), picture()]
  // The files have no gallery ids yet, so the post names them by `keptAs`. The ids from the server
  // must have taken their place once it is out.
  const article = { ...written(what), languagesDocumentGalleryIds: { en: files.map(({ keptAs }) => keptAs!) } }
  const documents = { en: files }
  const saving = ArticleService.save({ channelWrapper: channel(), article, documents, publish: true })
  expect(await saving).toMatchObject({ done: !status })
  // After a lost line one post waits; after a 413 none does, as the save itself has reported the
  // failure. In both cases nothing of the post is on the server yet.
  expect([unsentPosts.all().length, onServer(what)]).toEqual([status ? 0 : 1, []])
  comeBack()
  if (status) return
  await allIsSent()
  const ids = files.map(({ galleryId }) => galleryId)
  expect(onServer(what)).toMatchObject([{ published: true, languagesDocumentGalleryIds: { en: ids } }])
  // Leaves out missing ids before counting, so 2 means that both files have an id and that these
  // differ.
  expect(new Set(ids.filter(Boolean)).size).toBe(2)
})

it('what is edited further while its first form is on its way becomes the same post', async () => {
  // The server has 'First' already, but its answer is lost, so the second save can't know the
  // post's id. The shared `cmId` is what ties the two together.
  lose(/POST .*\/article$/, true)
  const article = written('First')
  const post = { channelWrapper: channel(), publish: true }
  await ArticleService.save({ ...post, article })
  await ArticleService.save({ ...post, article: written('Second', article) })
  comeBack()
  await allIsSent()
  expect([onServer('First').length, onServer('Second').map(({ published }) => published)]).toEqual([0, [true]])
})

// Both devices start from 'Before'. If they change different fields, both changes survive and
// nothing fails. If both change the heading, 'Theirs' stays on the server and 'Mine' is kept here
// as one failed post.
it.each([
  ['another text', 'subHeading', { heading: 'Mine', subHeading: 'Theirs' }, 0],
  ['the same text', 'heading', { heading: 'Theirs', subHeading: '' }, 1],
] as const)('while a change waits another device changes %s, which stays', async (_what, field, expected, failed) => {
  const before = await ContentDataService.createArticle('c4', written('Before'))
  lose(/./)
  await ArticleService.save({ channelWrapper: channel(), article: written('Mine', before), merging: mergePost(before) })
  const theirs = { ...before, languages: { en: { ...before.languages.en!, [field]: 'Theirs' } } }
  // Happens while this client is cut off, so its waiting change meets a post that is newer than
  // the one it began with.
  await backend.cause('act', {
    userId: 'u1',
    action: 'call',
    method: 'PUT',
    path: `content/v1/channel/c4/article/${before.id}`,
    body: theirs,
  })
  comeBack()
  await vi.waitFor(() => expect(unsentPosts.all().filter(({ hasFailed }) => hasFailed)).toHaveLength(failed))
  // Where no failure is expected, the wait before this is over at once; this one then holds on
  // until the change has been sent.
  await vi.waitFor(() => expect(unsentPosts.all()).toHaveLength(failed))
  expect((await ContentDataService.loadArticle('c4', before.id)).languages.en).toMatchObject(expected)
  // What has failed would otherwise still be there for the next test. The loop walks a copy, so
  // dropping can't upset it.
  unsentPosts.all().slice().forEach(postSending.drop)
})

it.each([
  ['comes out with what was still to be saved of it', 'Changed', false],
  ['keeps its words here when the server refuses them', 'Refused', true],
])('a draft that is published from its menu %s', async (_, heading, isRefused) => {
  const before = await ContentDataService.createArticle('c4', written('Draft'))
  lose(/./)
  const article = written(heading, before)
  await ArticleService.save({ channelWrapper: channel(), article, merging: mergePost(before) })
  // Puts back the sender without the 'online' event of `comeBack`, so that publishing is what
  // meets the waiting change.
  transport.send = send
  if (isRefused)
    await backend.cause('fail', {
      match: `PUT /service/content/v1/channel/c4/article/${before.id}`,
      status: 500,
      times: 1,
    })
  // Is handed the old post on purpose: the new heading can come out only if the waiting change is
  // sent along. When that is refused, no post with this heading may appear, and the words stay
  // among the unsent ones.
  await ArticleService.publish(channel(), { article: before, languagesArticleDocuments: {} })
  expect(onServer(heading).map(({ published }) => published)).toEqual(isRefused ? [] : [true])
  expect(unsentPosts.all().map((post) => post.article.languages.en!.heading)).toEqual(isRefused ? [heading] : [])
  unsentPosts.all().slice().forEach(postSending.drop)
})

it('a post that was refused stays here when another try is refused, too, with its last words', async () => {
  lose(/./)
  const article = written('Once')
  await ArticleService.save({ channelWrapper: channel(), article })
  transport.send = send
  await backend.cause('fail', { match: 'POST /service/content/v1/channel/c4/article', status: 500, times: 1 })
  // Same `cmId` as 'Once', so it replaces the waiting version instead of standing beside it. One
  // entry is left, with the later heading.
  await ArticleService.save({ channelWrapper: channel(), article: written('Twice', article) })
  expect(unsentPosts.all()).toMatchObject([{ hasFailed: true, article: { languages: { en: { heading: 'Twice' } } } }])
  unsentPosts.all().slice().forEach(postSending.drop)
})

it('a post that has lost its channel belongs wholly to the one that is chosen then', async () => {
  lose(/./)
  // The post still names its old channel while the wrapper is that of 'c4'. Both the entry and the
  // article in it have to change over, or they would point to different channels.
  await ArticleService.save({ channelWrapper: channel(), article: { ...written('Moved'), channelId: 'gone' } })
  expect(unsentPosts.all()).toMatchObject([{ channelId: 'c4', article: { channelId: 'c4' } }])
  unsentPosts.all().slice().forEach(postSending.drop)
})

it('changes of a post that was deleted meanwhile can still become a new one', async () => {
  const before = await ContentDataService.createArticle('c4', written('Gone'))
  lose(/./)
  const change = { channelWrapper: channel(), article: written('Saved', before) }
  await ArticleService.save({ ...change, merging: mergePost(before) })
  transport.send = send
  await ContentDataService.deleteArticle('c4', before.id)
  comeBack()
  const left = await vi.waitUntil(() => unsentPosts.all().find(({ hasFailed }) => hasFailed))
  // Saved without `merging` this time, since there is no post left to merge with; it is created
  // anew from the words that were kept.
  await ArticleService.save({ ...change, article: left.article })
  expect([unsentPosts.all(), onServer('Saved').length]).toEqual([[], 1])
})

it('whoever shows a post to visitors while writing it has it there as soon as it is out, and takes it back as easily', async () => {
  const save = (article: Article, before?: Article, publish = false) =>
    ArticleService.save({ channelWrapper: channel(), article, merging: before && mergePost(before), publish })
  const shown = () => onServer('Open day').map(({ published, publicEnabled }) => [published, publicEnabled])
  // The server takes the request that opens the post to visitors, but its answer is lost. The save
  // stops there, which shows the order: visible to visitors first, published after that.
  lose(/\/public$/, true)
  await save({ ...written('Open day'), publicEnabled: true }, undefined, true)
  expect(shown()).toEqual([[false, true]])
  comeBack()
  await allIsSent()
  expect(shown()).toEqual([[true, true]])

  const { id } = onServer('Open day')[0]!
  const before = await ContentDataService.loadArticle('c4', id)
  // Saved without `publish`: only visitors lose the post, for its readers it stays out.
  await save({ ...before, publicEnabled: false }, before)
  expect(shown()).toEqual([[true, false]])
})
