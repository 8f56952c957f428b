// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { storedNow } from '@/testing/client'
import { later } from '@/testing/later'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { channelsOf } from '../../../backend/channel/channels'
import * as messageDrafts from '@/chat/composer/messageDrafts'
import { appEvents } from '@/shell/events'
import { tenant } from '@/tenant/tenantRecord'
import { zvStorage } from '@/shell/storage/zvStorage'
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { setFlags } from '@/document/data/documentFlags'
import { MimeTypeService } from '@/document/data/MimeTypeService'
import * as attachedFiles from '@/document/upload/attachedFiles'
import { UploadService } from '@/document/upload/UploadService'
import { onFlushTyped } from '@/ui/blocks/useDelayedModel'
import { dateIn } from '@/ui/date-choice/zoneClock'
import { UserCacheService } from '@/user/data/UserCacheService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import type { PopupPromise } from '@/ui/modal/popups'
import { toasts } from '@/ui/notices/toasts'
import { addMorePosts } from '../../../backend/channel/demo/posts'
import { postsOf } from '../../../backend/channel/posts'
import { touch } from '../../../backend/frame/tenant'
import { ArticleService } from '../ArticleService'
import type { ArticleStream, ArticleWrapper } from '../ChannelWrapper'
import { removeArticle } from './articleLists'
import * as articleSaving from './articleSaving'
import { articleStore } from './articleStore'
import type { Article, Channel, Comment } from './Channel'
import { ChannelCacheService as channels } from './ChannelCacheService'
import { commentSending } from './commentSending'
import { ChannelDataService } from './channelCache'
import * as channelLifecycle from './channelLifecycle'
import { likes } from './channelRules'
import { ContentDataService } from './ContentDataService'
import { newestPosts } from './newestPosts'
import { storedPosts } from './storedPosts'
import { unsentComments } from './unsentComments'

/**
 * The tests run the app's channel services against a backend in the same process.
 * `backend.tenant()` reaches the server's own records, `channels` what the app holds. Changing
 * only one side is how most tests make the two disagree, as when somebody else has been at work.
 */
const backend = useBackend(channels.start)
/**
 * Shared by the whole file, as many tests count what the user is told. `beforeEach` empties its
 * calls, so each count begins at 0.
 */
const told = vi.spyOn(ZvPopupService, 'alert')
/**
 * The `!` is for the types only: the tests about lost channels expect undefined from here.
 */
const find = (id = 'c1') => channels.getChannelWrapper(id)!
const lists = (id?: string) => find(id).articlesMetaData
/**
 * A channel whose posts haven't been loaded has no list, which counts as an empty one here.
 */
const idsOf = (list: ArticleWrapper[] = []) => list.map(({ article }) => article.id)

beforeEach(async () => {
  // Tasks that would wait for a quiet moment run at once and are awaited, so no test depends on
  // the length of a delay.
  vi.spyOn(ZvUpdateService, 'callWithDelayAndLowPrio').mockImplementation(async (_key, _delay, task) => {
    await task()
    return 'success'
  })
  // Every question is answered with yes; without this, publishing and deleting would wait for a
  // click.
  vi.spyOn(ZvPopupService, 'confirm').mockReturnValue(Promise.resolve(true) as PopupPromise<boolean>)
  told.mockClear().mockReturnValue(Promise.resolve(true) as PopupPromise<true>)
  await backend.signInHere('mara')
  // The stream still loads after the sign-in. Without this wait its requests could mix with those
  // that a test holds, refuses or counts.
  await vi.waitUntil(() => newestPosts.areComplete())
})
afterEach(() => backend.signOutHere())

/**
 * The content of the picture doesn't matter: both tests that use it replace the upload.
 */
const pickedImage = () =>
  attachedFiles.attach({ fileInfo: MimeTypeService.lookupFileInfo('quay.png'), file: 'data:image/png;base64,AA==' })

/**
 * Holds only a part of an article, hence the cast. The heading is the content as well, so a post
 * can be recognised by either.
 */
const draft = (heading: string): Article =>
  ({
    id: '',
    languages: { en: { heading, subHeading: '', teaserText: '', contentText: `<p>${heading}</p>` } },
    notificationTypes: [],
    commentAllowed: true,
    reactionAllowed: true,
  }) as unknown as Article

/**
 * Saves and publishes in one go and gives back the app's wrapper, whose article has the id from
 * the server. The question before publishing is answered by the mock in `beforeEach`.
 */
async function post(heading: string, channelId = 'c4') {
  const { articleWrapper } = await ArticleService.save({
    channelWrapper: find(channelId),
    article: draft(heading),
    publish: true,
  })
  return articleWrapper!
}

it('has the channels after the sign-in, and again after a restart without the server', async () => {
  const wrappers = channels.getCachedChannels()
  expect(wrappers.map(({ name }) => name)).toEqual(['News', 'Pinboard', 'Handbook', 'Press'])
  expect(wrappers.map(({ channelType }) => channelType)).toEqual([
    'news_channel',
    'channel_for_everyone',
    'static_content',
    'news_channel',
  ])
  expect(find().newestEntry?.text).toMatch(/\w/)
  // The sign-in brings the channels with their newest entry; the posts of a channel are loaded
  // separately.
  await channels.refreshChannelArticles(find())
  const before = idsOf(lists().articleWrappers)
  expect(before).not.toEqual([])

  const author = () => lists().articleWrappers![0]!.smallProfile?.userDisplayName
  await vi.waitFor(() => expect(author()).toBe('Öztürk, Jonas'))
  // The stored text gets an outdated name for the author. If the present name shows after the
  // restart, it came from the user data and not from the storage.
  const stored = JSON.stringify(storedNow().contentMetaData).replaceAll('Öztürk, Jonas', 'Former, Jonas')
  // The posts in memory have to go first, otherwise `restore` could seem to work without reading
  // anything.
  articleStore.reset()
  zvStorage.p.contentMetaData = JSON.parse(stored)
  expect(channelLifecycle.restore()).toBe(true)
  expect(idsOf(lists().articleWrappers)).toEqual(before)
  expect(author()).toBe('Öztürk, Jonas')
  // What was stored for another user isn't taken over: `restore` answers false.
  zvStorage.p.contentMetaData = { ...JSON.parse(stored), userId: 'somebody else' }
  expect(channelLifecycle.restore()).toBe(false)
})

it('the line under a channel names its writer by the present name', async () => {
  const author = () => find('c2').newestEntry?.author?.userDisplayName
  await vi.waitFor(() => expect(author()).toBe('Öztürk, Jonas'))
  // The name changes on the server and only this user is loaded again, not the channels. So the
  // line has to take the name from the user data and can't keep a copy from the time when the
  // entry was loaded.
  const jonas = backend.tenant().users.get('u2')!
  jonas.lastname = 'Neumann'
  touch(jonas)
  await UserCacheService.reloadUser('u2')
  await vi.waitFor(() => expect(author()).toBe('Neumann, Jonas'))
})

it('the line under a channel follows what its reader does with the newest post', async () => {
  const line = () => find('c4').newestEntry
  const wrapper = await post('Frist')
  await vi.waitFor(() => expect(line()?.text).toBe('Frist'))
  const { languages } = draft('First')
  // Saves past the editor and without loading the channels again, so the line has to follow the
  // change by itself.
  await articleSaving.saveArticle(find('c4'), { article: { ...wrapper.article, languages } })
  await vi.waitFor(() => expect(line()?.text).toBe('First'))
})

it('a channel that one may read since a moment has its line, too', async () => {
  // One answer lacks "c2", and the channel goes. The mock holds for that single call, so the load
  // after the event gets the full list, and the channel comes in as a new one that needs its
  // newest entry, too.
  const others = (await ContentDataService.loadChannels()).filter(({ id }) => id !== 'c2')
  vi.spyOn(ContentDataService, 'loadChannels').mockResolvedValueOnce(others)
  await channels.refreshChannels()
  expect(find('c2')).toBeUndefined()
  appEvents.send('usertoken:channels-have-changed')
  await vi.waitFor(() => expect(find('c2')?.newestEntry?.text).toMatch(/\w/))
})

it('loads the channels again when the line is back', async () => {
  // One refused answer leaves the channels in the error state. Nothing in the test asks again: the
  // `online` event alone has to do it.
  vi.spyOn(ContentDataService, 'loadChannels').mockRejectedValueOnce({ status: 500 })
  await channels.refreshChannels()
  expect(channels.getChannelsLoadingState()).toBe('channels_refreshing_error')
  window.dispatchEvent(new window.Event('online'))
  await vi.waitFor(() => expect(channels.getChannelsLoadingState()).toBe('channels_loaded'))

  // The line can go between the channels and what is under them.
  vi.spyOn(ContentDataService, 'listLatestArticleOrCommentForChannels').mockRejectedValueOnce({ status: 0 })
  // Without an entry from before, the refused request has to show itself in the line.
  find().newestEntry = undefined
  await channels.refreshChannels()
  expect(find().newestEntry?.text).toBe('Loading error')
  window.dispatchEvent(new window.Event('online'))
  await vi.waitFor(() => expect(find().newestEntry?.text).not.toBe('Loading error'))
})

it('scrolls through a channel without a gap or double, whatever was opened or changed in between', async () => {
  // Twelve posts on top of what the channel has make sure that there are several pages of five.
  for (let number = 1; number <= 12; number++) await post(`Post ${number}`)
  await channels.refreshChannelArticles(find('c4'))
  // The complete order, against which the pages are compared. Fetching it must not lengthen the
  // list on the screen, which still has its first five afterwards.
  const all = idsOf(await channels.loadAllArticles(find('c4')))
  expect(all.length).toBeGreaterThanOrEqual(12)
  expect(idsOf(lists('c4').articleWrappers)).toEqual(all.slice(0, 5))

  // An old post, by a link: it is no part of the page, also when something is done with it.
  const oldest = await channels.loadArticle(find('c4'), all.at(-1)!)
  // A reaction changes the post in the store. That must not pull it into the page, where a gap
  // would open between the fifth post and the oldest.
  await channels.toggleArticleReaction(find('c4'), oldest)
  expect(idsOf(lists('c4').articleWrappers)).toEqual(all.slice(0, 5))
  // A pinned post belongs at the top even if its page hasn't been loaded. Once it is unpinned it
  // has to leave the page again, as its old place lies far below.
  await channels.pinArticle(find('c4'), oldest, true)
  expect(idsOf(lists('c4').articleWrappers)[0]).toBe(all.at(-1))
  await channels.pinArticle(find('c4'), oldest, false)
  // The last one of the page goes: the next page follows the one before it.
  await articleSaving.deleteArticle(find('c4'), lists('c4').articleWrappers!.at(-1)!)

  while (lists('c4').moreArticlesAvailable) await channels.loadMoreChannelArticles(find('c4'))
  // Index 4 is the fifth post, the last of the first page, which was deleted above. The posts
  // after it must follow without one being skipped or shown twice.
  const left = all.filter((_id, index) => index !== 4)
  expect(idsOf(lists('c4').articleWrappers)).toEqual(left)

  // Only the beginning is stored, and the next run goes on from there.
  zvStorage.p.contentMetaData = storedNow().contentMetaData
  // The whole channel was on the screen, yet five posts come back from the storage. The next page
  // then brings the sixth to the tenth, so the place to go on from has to fit the shortened list.
  channelLifecycle.restore()
  expect(idsOf(lists('c4').articleWrappers)).toEqual(left.slice(0, 5))
  await channels.loadMoreChannelArticles(find('c4'))
  expect(idsOf(lists('c4').articleWrappers)).toEqual(left.slice(0, 10))
})

it('leaves a reader in place when something new comes', async () => {
  await channels.refreshChannelArticles(find())
  // Two more pages make the list longer than the five posts to which a refresh cuts it when nobody
  // is reading.
  await channels.loadMoreChannelArticles(find())
  await channels.loadMoreChannelArticles(find())
  const read = idsOf(lists().articleWrappers)
  // An active channel is one that somebody is looking at: its refresh keeps the length of the
  // list. Without that the posts under the reader's eyes would disappear.
  channels.setActiveChannel('c1')
  await channels.refreshChannelArticles(find())
  expect(idsOf(lists().articleWrappers)).toEqual(read)
  channels.setActiveChannel(undefined)
  await channels.refreshChannelArticles(find())
  expect(idsOf(lists().articleWrappers)).toEqual(read.slice(0, 5))
})

it('marks what was new also among the posts that a reader loads later, when the badges have gone', async () => {
  await channels.refreshChannelArticles(find())
  const all = await channels.loadAllArticles(find())
  const noNews = { sum: 0, articleSum: 0, articleCommentSum: 0, articleReactionSum: 0 }
  const badges = { ...noNews, articleNewList: [], articleCommentNewList: [], articleReactionNewList: [] }
  // Seven posts are new, but the first page holds five. The sixth and seventh arrive only after
  // the badges have been emptied, so the ids must be remembered from the call of
  // `refreshArticleBadges` in between.
  find().badges = { ...badges, articleNewList: idsOf(all.slice(0, 7)).map((id) => ({ id })) }
  channels.refreshArticleBadges(find())
  find().badges = badges
  await channels.loadMoreChannelArticles(find())
  const marked = () => lists().articleWrappers!.filter(({ wasReportedAsNew }) => wasReportedAsNew)
  expect(idsOf(marked())).toEqual(idsOf(all.slice(0, 7)))
  channels.refreshArticleBadges(find()) // the reader leaves
  expect(marked()).toEqual([])
})

it('drops a next page that no longer follows the list', async () => {
  await channels.refreshChannelArticles(find('c4'))
  await channels.loadMoreChannelArticles(find('c4'))
  // Keeps the answer for the third page back until `release`; `asked` waits until the request is
  // there. The refresh below asks the same address and isn't held, so it overtakes the page.
  const third = await backend.hold('GET /service/content/v1/channel/c4/article/published')
  const loading = channels.loadMoreChannelArticles(find('c4'))
  await third.asked()
  // Cuts the list to five posts. The held page was meant to follow the tenth, and adding it now
  // would leave out the sixth to the tenth.
  await channels.refreshChannelArticles(find('c4'))
  await third.release()
  await loading
  const all = idsOf(await channels.loadAllArticles(find('c4')))
  expect(idsOf(lists('c4').articleWrappers)).toEqual(all.slice(0, 5))
})

it('shows a like at once, keeps it over older answers and takes it back when it is refused', async () => {
  await channels.refreshChannelArticles(find())
  const wrapper = lists().articleWrappers!.find(({ article }) => article.reactionAllowed)!
  const count = () => wrapper.article.userReactionTypesDetails.LIKE!.length
  const before = count()
  const wasLiked = likes(wrapper.article)

  // This page is asked for before the like and arrives after it. If it were taken over as it is,
  // it could undo what the user has just done.
  const page = await backend.hold('GET /service/content/v1/channel/c1/article/published')
  const loading = channels.refreshChannelArticles(find())
  await page.asked()
  const liking = channels.toggleArticleReaction(find(), wrapper)
  // Checked before the request has ended: the like has to show without waiting for the server.
  expect(likes(wrapper.article)).toBe(!wasLiked)
  await liking
  await page.release()
  await loading
  expect([likes(wrapper.article), count()]).toEqual([!wasLiked, before + (wasLiked ? -1 : 1)])

  const refused = vi.spyOn(ContentDataService, 'setArticleReaction').mockRejectedValue({ status: 400 })
  // Three quick clicks, all refused. As three is odd, a like that wasn't taken back would show up
  // as the opposite state. The state and the number must be those from before the clicks, not
  // those in between.
  await Promise.all([
    channels.toggleArticleReaction(find(), wrapper),
    channels.toggleArticleReaction(find(), wrapper),
    channels.toggleArticleReaction(find(), wrapper),
  ])
  expect([likes(wrapper.article), count()]).toEqual([!wasLiked, before + (wasLiked ? -1 : 1)])
  refused.mockRestore()
})

it('who opens a post while its channel loads reads what has been corrected since the last visit', async () => {
  await channels.refreshChannelArticles(find())
  const wrapper = articleStore.find('c1a25')!
  // Corrects the post on the server only, without the app hearing of it.
  postsOf(backend.tenant()).get('c1a25')!.languages.en!.heading = 'At ten, not at nine'
  const page = await backend.hold('GET /service/content/v1/channel/c1/article/published')
  const refreshed = channels.refreshChannelArticles(find())
  await page.asked()
  // Reading the post while the page is on its way touches the same record as a like would. Here
  // the held answer has to be taken all the same, or the reader would go on seeing the old
  // heading.
  await channels.markArticleAsReadForStatistics(find(), wrapper)
  await page.release()
  await refreshed
  expect(wrapper.article.languages.en!.heading).toBe('At ten, not at nine')
})

it('asks again for an attached file that could not be loaded, and keeps one that could', async () => {
  await channels.loadAllArticles(find())
  const wrapper = articleStore.find('c1a25')!
  // The files are loaded after the posts and apart from them, for each language, so the test has
  // to wait for them.
  await vi.waitFor(() => expect(Object.keys(wrapper.languagesArticleDocuments).toSorted()).toEqual(['de', 'en']))
  const names = () => wrapper.languagesArticleDocuments.en!.map(({ filename }) => filename)
  const [name] = names()
  expect(name).toBeTruthy()
  // Makes the next request for the files' data fail. It has to be called again before each refresh
  // that is meant to fail.
  const fail = () => backend.cause('fail', { match: 'gallery/priority/metadata', status: 500 })

  await fail()
  await channels.refreshDocumentInfos(wrapper)
  expect(names()).toEqual([name])

  // With nothing to fall back on, the failed request leaves an entry without a name. That entry
  // must not count as loaded, otherwise the refresh further down wouldn't ask for the file again.
  wrapper.languagesArticleDocuments = {}
  await fail()
  await channels.refreshDocumentInfos(wrapper)
  expect(names()).toEqual([undefined])
  await channels.refreshChannelArticles(find())
  await vi.waitFor(() => expect(names()).toEqual([name]))
})

it('writers see in the list how many have opened a file by now', async () => {
  await channels.loadAllArticles(find())
  const file = () => articleStore.find('c1a25')!.languagesArticleDocuments.en?.[0]
  await vi.waitFor(() => expect(file()?.reads).toHaveLength(1))
  // Another user opens the file directly at the server, which raises its readers from one to two.
  // The app learns of it only by asking again for a file that it already knows.
  await backend.ask(`/service/document/v1/channel/c1/article/gallery/${file()!.galleryId}`, {
    token: await backend.signIn('lea'),
  })
  await channels.refreshChannelArticles(find())
  await vi.waitFor(() => expect(file()?.reads).toHaveLength(2))
})

it('whoever opens a file that was taken out of its post gets the present post', async () => {
  await channels.loadAllArticles(find())
  const wrapper = articleStore.find('c1a25')!
  await vi.waitFor(() => expect(wrapper.languagesArticleDocuments.en).toHaveLength(1))
  const [file] = wrapper.languagesArticleDocuments.en!
  const others = { ...wrapper.article.languagesDocumentGalleryIds, en: [] }
  // Goes straight to the server, so the app's wrapper keeps a file that the post no longer has.
  await ContentDataService.updateArticle('c1', { ...wrapper.article, languagesDocumentGalleryIds: others })

  // The flag alone must lead to a new load of the post; nothing else in the test asks for it.
  setFlags(file!, 'gone')
  await vi.waitFor(() => expect(wrapper.languagesArticleDocuments.en).toEqual([]))
})

it('makes one post of a publication that failed, or of a picture that could not be sent, and is tried again', async () => {
  // Refuses one publication. The first save doesn't use it up: its picture fails before, and then
  // the post isn't published at all. So it meets the second save, and the third goes through.
  const publishing = vi.spyOn(ContentDataService, 'publishArticle').mockRejectedValueOnce({ status: 400 })
  vi.spyOn(UploadService, 'uploadKeptImage').mockRejectedValueOnce({ status: 413 })
  const before = (await channels.loadAllArticles(find())).length
  vi.spyOn(NotificationFactory, 'error').mockResolvedValueOnce()
  const image = pickedImage()

  const post = { channelWrapper: find(), publish: true }
  const first = await ArticleService.save({ ...post, article: draft('Once'), image })
  expect(first).toMatchObject({ done: false, imageFailed: true })
  expect(publishing).not.toHaveBeenCalled()
  // A deep copy, as an editor would hold it: what happens to the app's record afterwards doesn't
  // reach it. It carries the id from the first save, by which the next ones change the same post
  // and don't create another.
  const saved = structuredClone(JSON.parse(JSON.stringify(first.articleWrapper!.article))) as Article
  const second = await ArticleService.save({ ...post, article: saved, originalArticle: saved })
  expect(second.done).toBe(false)
  expect(idsOf(lists().articleWrappersDraft)).toContain(saved.id)
  const third = await ArticleService.save({ ...post, article: saved, originalArticle: saved })
  expect(third).toMatchObject({ done: true, articleWrapper: { article: { id: saved.id, published: true } } })

  // Three attempts have added one post.
  expect(await channels.loadAllArticles(find())).toHaveLength(before + 1)
  expect(idsOf(lists().articleWrappersDraft)).not.toContain(saved.id)
})

it('a post that somebody takes out of the public area while it is saved stays out', async () => {
  const { article } = await post('Street party')
  await channels.makeArticlePublic(find('c4'), channels.findArticle(article.id)!, true)
  // The editor's copy is from the time when the post was still public.
  const edited = { ...(await ContentDataService.loadArticle('c4', article.id)), commentAllowed: false }
  // The post leaves the public area in the middle of the save, while the picture is being sent.
  // The copy still says that it is public, and sending that along would bring it back.
  vi.spyOn(UploadService, 'uploadKeptImage').mockImplementationOnce(
    () => ContentDataService.makeArticlePublic('c4', article.id, false) as Promise<any>,
  )
  await articleSaving.saveArticle(find('c4'), { article: edited, image: pickedImage() })
  // Both changes have to survive: the one from the editor and the one that somebody else made
  // meanwhile.
  expect(await ContentDataService.loadArticle('c4', article.id)).toMatchObject({
    commentAllowed: false,
    publicEnabled: false,
  })
  expect(told).not.toHaveBeenCalled()
})

/**
 * A day has 86,400,000 milliseconds; a negative number gives a date in the past.
 */
const inDays = (days: number) => dateIn(Date.now() + days * 86_400_000)
it.each([
  ['that ends after its start is scheduled', inDays(2), inDays(3), true],
  ['that was put off beyond its end is held back', inDays(4), inDays(3), false],
  ['whose end has passed is held back', undefined, inDays(-1), false],
])('a post %s', async (_name, publishedScheduledStart, publishedScheduledEnd, isTaken) => {
  const article = { ...draft('Car park'), publishedScheduledStart, publishedScheduledEnd }
  const channelWrapper = find()
  // Saved as a draft first, which is possible without a notice even with dates that don't fit
  // together.
  const { articleWrapper } = await ArticleService.save({ channelWrapper, article })
  const saved = articleWrapper!.article
  const waits = { ...saved, scheduledEnabled: true }
  // A post can come out in three ways: by waiting for its date, by being saved with `publish`, and
  // from outside the editor. The dates have to be checked in each, so a post that is held back
  // leads to three notices and one that is taken to none.
  expect([
    (await ArticleService.save({ channelWrapper, article: waits })).done,
    (await ArticleService.save({ channelWrapper, article: articleWrapper!.article, publish: true })).done,
    Boolean(await ArticleService.publish(channelWrapper, articleWrapper!)),
  ]).toEqual([isTaken, isTaken, isTaken])
  expect(told).toHaveBeenCalledTimes(isTaken ? 0 : 3)
})

it.each([
  ['Publish post?', undefined],
  ['Schedule post?', inDays(2)],
  ['Publish post?', inDays(-2)], // it comes out at once
])('asks "%s" for the start %o', async (question, publishedScheduledStart) => {
  const article = { ...draft('Gate'), publishedScheduledStart }
  await ArticleService.save({ channelWrapper: find(), article, publish: true })
  // The same call with `publish` is made in each row, so the question has to be derived from the
  // start date: only one that lies ahead means scheduling.
  expect(vi.mocked(ZvPopupService.confirm).mock.lastCall![0]).toBe(question)
})

const newChannel = (...userIds: string[]) =>
  ({ names: { en: 'Garden' }, ownerRestriction: { userIds, userGroupIds: [] } }) as unknown as Channel

it('whoever leaves a new channel to others is no admin of it', async () => {
  const { id } = await channels.createChannel(newChannel('u2'))
  // Looks at the server's record, as the app's own list wouldn't show whether the creator was
  // added there.
  expect(channelsOf(backend.tenant()).get(id)!.ownerRestriction.userIds).toEqual(['u2'])
})

// If the server keeps "u1", nothing has to be added and no error shows. If it keeps "u2", the app
// tries to add the creator, is refused and says so once.
it.each([
  ['u1', 0],
  ['u2', 1],
])(
  'when the server keeps only %s as an admin of a new channel, its creator u1 reads %i times that one has to be added',
  async (id, times) => {
    // Taken before the spy is set, so that the replaced call can still create a real channel, only
    // with other admins than those asked for.
    const { create } = ChannelDataService
    vi.spyOn(ChannelDataService, 'create').mockImplementationOnce(() => create(newChannel(id)))
    vi.spyOn(ContentDataService, 'addOwnerToChannel').mockRejectedValueOnce(new Error('refused'))
    const failure = vi.spyOn(NotificationFactory, 'error').mockClear()
    await channels.createChannel(newChannel('u1'))
    expect(failure).toHaveBeenCalledTimes(times)
  },
)

it('pins three posts at most, and for those who may', async () => {
  await channels.refreshChannelArticles(find('c4'))
  const posts = lists('c4').articleWrappers!.filter(({ article }) => !article.pinEnabled)
  const pin = (index: number) => ArticleService.pinToTop(find('c4'), posts[index]!, true)
  for (const index of [0, 1, 2]) expect((await pin(index))?.article.pinEnabled).toBe(true)
  lists('c4').articleWrappers = undefined // as for somebody who opens a post from the start page
  // The limit holds although the app has no list to count in. The refusal gives undefined and
  // tells the user once.
  expect([await pin(3), told.mock.calls.length]).toEqual([undefined, 1])
  // The same call on a pinned post takes it down, so the last argument isn't the state that is
  // wanted.
  expect((await pin(0))?.article.pinEnabled).toBe(false)
  vi.spyOn(UserService, 'hasRoleAdmin').mockReturnValue(false)
  expect(await ArticleService.pinToTop(find('c4'), posts[0]!, false)).toBeUndefined()
})

it('counts comments, and makes those follow who have written one', async () => {
  const wrapper = await channels.loadArticle(find(), 'c1a25')
  const before = wrapper.article.countComments
  const comment = await channels.createArticleComment(find(), wrapper, '<p>Well done</p>', [])
  expect(wrapper.article).toMatchObject({ countComments: before + 1, notificationActive: true })
  const tell = vi.fn<() => void>()
  // Listens from here on, after the comment was created. The three calls are one change and two
  // deletions.
  appEvents.on('update:comment-changed', tell)
  await channels.updateArticleComment(find(), wrapper, comment, '<p>Very well</p>', [])
  // The ids in the third argument are those reported as new; the comment among them is marked for
  // the reader.
  const all = await channels.loadArticleComments(find(), wrapper, [{ id: comment.comment.commentId }])
  expect(all.at(-1)).toMatchObject({ comment: { text: '<p>Very well</p>' }, commentWasReportedAsNew: true })
  await channels.deleteArticleComment(find(), wrapper, comment)
  // The second deletion finds no comment any more. It is told of again, but must not lower the
  // number again: one more for the comment, one less for its deletion, which gives the number from
  // before.
  await channels.deleteArticleComment(find(), wrapper, comment) // as on another device, where it is still shown
  expect([wrapper.article.countComments, tell.mock.calls.length]).toEqual([before, 3])
})

it('a post is for all but those locked out, and counts these, too, once they have read it', async () => {
  const { channel } = find('c4')
  Object.assign(channel, { authorRestriction: undefined, ownerRestriction: undefined })
  // Five users are locked out, and the two readers "u4" and "u6" are among them. The expected 5 is
  // made of three users who aren't locked out and these two.
  channel.readerRestriction = { userIds: ['u1', 'u4', 'u6', 'u8', 'u9'], userGroupIds: [] }
  const count = () => channels.countReach('c4', [{ userId: 'u4' }, { userId: 'u6' }])
  // Before the users have been loaded the number is unknown, and that is not the same as 0.
  expect(count()).toBeUndefined()
  await channels.loadReach(find('c4'))
  expect(count()).toBe(5)
})

it('says of a comment that a deleted user has written it', async () => {
  await UserCacheService.getUser('u7')
  const comment = { commentId: 'k1', authorUserId: 'u7', documentEmbeddedGalleryIds: [] as string[] } as Comment
  const wrapper = channels.initCommentWrapper('c1', comment)
  // The wrapper comes back at once and the name is filled in later, so the test has to ask
  // repeatedly.
  await expect.poll(() => wrapper.smallProfile?.userDisplayName).toBe('Deleted user')
})

it('who comments where it became impossible is told so, and keeps the post with the words', async () => {
  const [wrapper] = (await channels.loadArticlesOfAllChannels(undefined, 5)).articleWrappers
  const { article } = wrapper!
  const closed = vi.fn<() => void>()
  // `on` gives back the function that ends the listening. The events are shared by the whole file,
  // so a listener that stays would hear those of later tests.
  const stop = appEvents.on('close-article-modal', closed)
  const comment = () => channels.createArticleComment(find(article.channelId), wrapper!, 'Thanks', [])
  // Comments are closed on the server only. The app's record still allows them, so the comment is
  // sent and the refusal comes from the server.
  await ContentDataService.updateArticle(article.channelId, { ...article, commentAllowed: false })
  await expect(comment()).rejects.toMatchObject({ status: 400 })
  await ContentDataService.deleteArticle(article.channelId, article.id)
  await expect(comment()).rejects.toMatchObject({ status: 404 })
  expect(told.mock.calls.map(([title]) => title)).toEqual([
    'Comments are no longer possible',
    'The post is not available',
  ])
  // Even the deleted post stays open, as closing it would take the words away that could not be
  // sent.
  expect(closed).not.toHaveBeenCalled()
  stop()
})

it('who withdraws or deletes a post, or deletes its channel, after losing the right to it is told so, not to try again', async () => {
  // `beforeEach` has signed in an admin; this test needs somebody whose right comes from the
  // channel itself and can be taken away.
  await backend.signOutHere()
  await backend.signInHere('jonas')
  // The channels arrive some time after the sign-in.
  const wrapper = await vi.waitUntil(() => find())
  const opened = await channels.loadArticle(wrapper, 'c1a25')
  // Where everybody writes, they do so in posts of their own.
  const nobody = { userIds: [], userGroupIds: [] }
  // The right goes on the server only. The app still offers the actions, so each of the three
  // requests is sent and refused.
  Object.assign(channelsOf(backend.tenant()).get('c1')!, {
    authorRestriction: nobody,
    articleCreateForEveryoneEnabled: true,
  })
  const failure = vi.spyOn(NotificationFactory, 'error').mockClear()
  expect(await ArticleService.unpublish(wrapper, opened)).toBeUndefined()
  expect(await ArticleService.deleteArticle(wrapper, opened)).toBe(false)
  await expect(channels.deleteChannel(wrapper.channel)).rejects.toMatchObject({ status: 400 })
  expect(told.mock.calls.map(([title]) => title)).toEqual(Array(3).fill('This is no longer possible'))
  // The general error would suggest that another attempt might help, which isn't so here.
  expect(failure).not.toHaveBeenCalled()
})

it('who likes what takes no likes any more is told so, and the button goes', async () => {
  const wrapper = await channels.loadArticle(find(), 'c1a25')
  const [comment] = await channels.loadArticleComments(find(), wrapper)
  const failure = vi.spyOn(NotificationFactory, 'error').mockClear()
  for (const like of [
    () => channels.toggleArticleReaction(find(), wrapper),
    () => channels.toggleCommentReaction(find(), wrapper, comment!),
  ]) {
    // The first round's refusal has switched the setting off in the app, so it is switched on
    // again for the second. Likes of a comment depend on the setting of its post, which is why
    // both rounds check the same field.
    wrapper.article.reactionAllowed = true
    postsOf(backend.tenant()).get('c1a25')!.reactionAllowed = false
    await like()
    expect(wrapper.article.reactionAllowed).toBe(false)
  }
  expect(told.mock.calls.map(([title]) => title)).toEqual(Array(2).fill('This is no longer possible'))
  expect(failure).not.toHaveBeenCalled()
})

it('the way home from a lost channel begins while a comment is still being saved: later it would ask for the changes', async () => {
  const wrapper = await post('Lost')
  const channelWrapper = find('c4')
  const stored = channelsOf(backend.tenant())
  // Kept so that the channel can be put back at the end.
  const lost = stored.get('c4')!
  stored.delete('c4')
  const saving = channels.createArticleComment(channelWrapper, wrapper, 'Thanks', [])
  await expect(saving).rejects.toMatchObject({ status: 404 })
  // Checked right after the refusal, with no waiting in between: the channel must be gone by the
  // time the saving ends, not some time later.
  expect(find('c4')).toBeUndefined()
  stored.set('c4', lost)
  await channels.refreshChannels()
})

it('a post that somebody deletes while it is read leaves the screen for good, and its reader is told once', async () => {
  const load = channels.loadArticlesOfAllChannels
  // The rest of the stream is kept to be compared with what is stored at the end.
  const [wrapper, ...others] = (await load(undefined, 5)).articleWrappers
  const { id, channelId } = wrapper!.article
  const channelWrapper = find(channelId)
  await channels.refreshChannelArticles(channelWrapper)
  const closed = vi.fn<() => void>()
  const stop = appEvents.on('close-article-modal', closed)
  const comment = await channels.createArticleComment(channelWrapper, wrapper!, 'Thanks', [])
  await ContentDataService.deleteArticle(channelId, id)
  // Four requests learn at about the same time that the post has gone, and some of them reject,
  // hence `allSettled`. Together they may lead to one notice and one closing only.
  await Promise.allSettled([
    channels.toggleCommentReaction(channelWrapper, wrapper!, comment),
    channels.toggleArticleReaction(channelWrapper, wrapper!),
    channels.loadArticleComments(channelWrapper, wrapper!),
    channels.markArticleAsReadForStatistics(channelWrapper, wrapper!),
  ])
  expect(told.mock.calls.map(([title]) => title)).toEqual(['The post is not available'])
  expect(closed).toHaveBeenCalledTimes(1)
  expect(idsOf(lists(channelId).articleWrappers)).not.toContain(id)
  // Receives the stored stream before the server has answered. If the post had been removed from
  // the lists but not from the storage, it would appear here once more.
  const shown = vi.fn<(stored: ArticleStream) => void>()
  await load(undefined, 5, false, shown)
  expect(idsOf(shown.mock.calls[0]![0].articleWrappers)).toEqual(idsOf(others))
  stop()
})

it('of a post that was deleted nothing stays stored, also where nobody opens its channel again', async () => {
  // Loads every channel and then the stream, so that the post can be stored in more than one
  // place.
  for (const { channel } of channels.getCachedChannels()) await channels.refreshChannelArticles(find(channel.id))
  await channels.loadArticlesOfAllChannels(undefined, 5)
  const [gone, ...others] = idsOf(lists().articleWrappers)
  // The heading is searched for in the whole stored text, so the test doesn't have to know under
  // which keys a post is kept.
  const words = Object.values(postsOf(backend.tenant()).get(gone!)!.languages)[0]!.heading
  expect(JSON.stringify(storedNow())).toContain(words)
  await ContentDataService.deleteArticle('c1', gone!)
  // No channel is opened or refreshed after the deletion: this check has to find out by itself and
  // clear both the list and the storage.
  await storedPosts.look()
  expect(idsOf(lists().articleWrappers)).toEqual(others)
  expect(JSON.stringify(storedNow())).not.toContain(words)
})

it('a post that somebody deletes stays open for whoever is writing a comment there', async () => {
  const wrapper = await post('Deleted')
  const draft = messageDrafts.draftOf(wrapper.article.id)
  // The words aren't in the draft yet; they get there only when typed text is flushed. So it has
  // to be flushed before the app decides whether somebody is writing, or the post would be closed
  // with the words in it.
  const stopTyping = onFlushTyped(() => void (draft.messageContent = '<p>Well</p>'))
  await ContentDataService.deleteArticle('c4', wrapper.article.id)
  const closed = vi.fn<() => void>()
  const stop = appEvents.on('close-article-modal', closed)
  await ArticleService.subscribeOrUnsubscribeArticle(find('c4'), wrapper)
  expect(told.mock.calls.map(([title]) => title)).toEqual(['The post is not available'])
  expect(closed).not.toHaveBeenCalled()
  stop()
  stopTyping()
})

// Each of these actions learns from the server's answer that the post has gone. Nobody is writing
// there, so nothing keeps it in the list.
it.each(['subscribeOrUnsubscribeArticle', 'unpublish', 'deleteArticle'] as const)(
  'a post that somebody else has deleted leaves the screen when its menu is used: %s',
  async (action) => {
    const wrapper = await post('Deleted')
    await ContentDataService.deleteArticle('c4', wrapper.article.id)
    await ArticleService[action](find('c4'), wrapper)
    expect(told.mock.calls.map(([title]) => title)).toEqual(['The post is not available'])
    expect(idsOf(lists('c4').articleWrappers)).not.toContain(wrapper.article.id)
  },
)

it('in a channel with an order of its own each post gets a place, also from a server that leaves it to the app', async () => {
  // Taken before the spy is set, so that the replaced call can pass on the real posts with each
  // position set to 0.
  const load = ContentDataService.loadChannelArticlesInStatePublished
  vi.spyOn(ContentDataService, 'loadChannelArticlesInStatePublished').mockImplementation(async (...values) =>
    (await load(...values)).map((article) => ({ ...article, position: 0 })),
  )
  const send = vi.spyOn(ContentDataService, 'reorderArticles')
  // Carries out a change and expects that one new order is sent for the channel, numbered from 1
  // without a gap: three posts get 1, 2 and 3. Gives back how many posts were numbered.
  async function isNumbered(change: () => Promise<unknown>) {
    send.mockClear()
    await change()
    await vi.waitFor(() => expect(send).toHaveBeenCalledOnce())
    const [channelId, order] = send.mock.lastCall!
    expect([channelId, order.map(({ position }) => position)]).toEqual(['c3', order.map((_, index) => index + 1)])
    return order.length
  }
  let wrapper!: ArticleWrapper
  // The new post is in this number, so withdrawing and deleting it must each give one less.
  const count = await isNumbered(async () => (wrapper = await post('New', 'c3')))
  expect(await isNumbered(() => ArticleService.unpublish(find('c3'), wrapper))).toBe(count - 1)
  await isNumbered(() => ArticleService.publish(find('c3'), wrapper))
  expect(await isNumbered(() => ArticleService.deleteArticle(find('c3'), wrapper))).toBe(count - 1)
  const { channel } = find('c3')
  // Saving the channel itself numbers the posts as well, although only its name has changed.
  await isNumbered(() => channels.updateChannel({ ...channel, names: { en: 'Manual' } }, channel))
})

it('a post that waits for its date is highlighted once it is out', async () => {
  // The first of May at eight, next year, so it always lies ahead. The highlight has to be counted
  // from this start and not from today: it ends three days later, on the fourth at 18:00.
  const publishedScheduledStart = { year: new Date().getFullYear() + 1, month: 5, day: 1, hour: 8, minute: 0 }
  const article = { ...draft('Later'), publishedScheduledStart }
  const { articleWrapper } = await ArticleService.save({ channelWrapper: find('c4'), article, publish: true })
  await ArticleService.highlight(find('c4'), articleWrapper!, true)
  expect(articleWrapper!.article).toMatchObject({
    scheduledEnabled: true,
    accentuateScheduledEnd: { ...publishedScheduledStart, day: 4, hour: 18 },
  })
})

it('shows the stream as it was until the new one is there, and keeps it when its end is reached', async () => {
  const load = channels.loadArticlesOfAllChannels
  const { articleWrappers: first, moreDashboardArticlesAvailable } = await load(undefined, 3)
  expect([first.length, moreDashboardArticlesAvailable]).toEqual([3, true])
  // The channel "c3" keeps an order of its own, and its posts don't come in the stream of new
  // ones.
  expect(first.every(({ article }) => article.channelId !== 'c3')).toBe(true)

  // From here on the server answers that there is nothing. Behind the last post this means the
  // end, an empty page without an error.
  const searching = vi.spyOn(ContentDataService, 'searchArticles').mockRejectedValue({ status: 404 })
  expect(await load(first[2]!.article.id, 3)).toEqual({
    articleWrappers: [],
    moreDashboardArticlesAvailable: false,
  })
  const shown = vi.fn<(stored: ArticleStream) => void>()
  // The stored stream is shown before the request ends. It must still be the first three posts, so
  // the empty page from the end may not have replaced them.
  await load(undefined, 3, false, shown)
  expect(idsOf(shown.mock.calls[0]![0].articleWrappers)).toEqual(idsOf(first))
  searching.mockRestore()
})

it('leads home whoever looks at a channel that has gone, and forgets all when the user leaves', async () => {
  channels.setActiveChannel('c2')
  // The deletion is held while the channels are loaded again. The user is looking at this channel
  // and has it deleted, so losing it must not lead to a warning.
  const deletion = await backend.hold('DELETE /service/content')
  const deleted = channels.deleteChannel(find('c2').channel)
  await deletion.asked()
  await channels.refreshChannels()
  await deletion.release()
  await deleted
  expect(toasts).toEqual([]) // who deletes it knows
  const home = vi.fn<() => void>()
  appEvents.on('navigate-request:home', home)
  channels.setActiveChannel('c4')
  const inStream = async () => (await channels.loadArticlesOfAllChannels(undefined, 50)).articleWrappers
  const lost = idsOf((await inStream()).filter(({ article }) => article.channelId === 'c4'))
  expect(lost).not.toEqual([])
  // Deleted behind the app's back, as by another admin. Now the next refresh has to discover it,
  // lead the user home once and give one warning.
  await ChannelDataService.remove('c4')
  await channels.refreshChannels()
  // Neither lists nor the next start bring its posts back.
  expect(lost.flatMap((id) => channels.findArticle(id) ?? [])).toEqual([])
  expect(idsOf(zvStorage.p.newestArticleWrappers as ArticleWrapper[])).not.toContain(lost[0])
  expect(home).toHaveBeenCalledTimes(1)
  expect(find('c4')).toBeUndefined()
  expect(toasts.map(({ kind }) => kind)).toEqual(['warning'])

  // Neither the lost channel nor the missing post can be shown; each of the two calls tells the
  // user once.
  await ArticleService.showArticle('c4', 'gone')
  await ArticleService.showArticle('c1', 'gone')
  expect(told).toHaveBeenCalledTimes(2)

  // The list is asked for before the sign-out and arrives after it. Taking it over would fill the
  // emptied cache with the channels of a user who has left.
  const list = await backend.hold('GET /service/content/v1/channel/user')
  const late = channels.refreshChannels()
  await list.asked()
  await UserService.signOut()
  appEvents.send('user:signout')
  await list.release()
  await late
  expect(channels.getCachedChannels()).toEqual([])
  expect(channels.findArticle('c1a25')).toBeUndefined()
})

it('gives back what was said about a post that has gone, now and when its writer looks for it', async () => {
  // This popup never closes, so the words stay among the unsent comments and are still there when
  // their writer looks for the post.
  const shown = vi.spyOn(ZvPopupService, 'show').mockReturnValue(later<unknown>().promise as PopupPromise<unknown>)
  const { article } = await post('Short-lived', 'c1')
  await ContentDataService.deleteArticle('c1', article.id)
  commentSending.send({ channelId: 'c1', articleId: article.id, text: '<p>Well <b>done</b></p>', files: [] })
  await vi.waitFor(() => expect(shown).toHaveBeenCalledTimes(1))
  expect(shown.mock.calls[0]![1]).toContain('Well done')

  // From now on the popup closes at once, after which the words may be forgotten.
  shown.mockReturnValue(Promise.resolve() as PopupPromise<unknown>)
  removeArticle(find(), article.id) // it isn't in the lists any more
  await ArticleService.showArticle('c1', article.id)
  // The words appear a second time, and they replace the usual notice that the post is not
  // available.
  expect([shown.mock.calls.length, told.mock.calls.length]).toEqual([2, 0])
  await vi.waitFor(() => expect(unsentComments.all()).toEqual([]))

  // While a place for the post is registered that takes the words back, its reader is told by a
  // notice.
  const stop = commentSending.takeBackAt('p1', () => true) // its reader has lost the channel with the post open
  commentSending.send({ channelId: 'gone', articleId: 'p1', text: '<p>Well done</p>', files: [] })
  await vi.waitFor(() => expect(told).toHaveBeenCalledTimes(1))
  stop()
})

it('leaves a reader in place also behind as many posts as one answer has', async () => {
  addMorePosts(backend.tenant(), 520)
  channels.setActiveChannel('c1')
  // Sets the list directly, as scrolling there would take a hundred pages. One answer has 500
  // posts at most, and the next page of five makes 505, so the refresh can't get them all at once
  // and must still keep the length.
  Object.assign(lists(), { articleWrappers: await channels.loadAllArticles(find()), moreArticlesAvailable: true })
  await channels.loadMoreChannelArticles(find())
  const read = idsOf(lists().articleWrappers)
  expect(read).toHaveLength(505)
  await channels.refreshChannelArticles(find())
  expect(idsOf(lists().articleWrappers)).toEqual(read)
  channels.setActiveChannel(undefined)
})

it('has the present colours after a restart, also when these were told of before', () => {
  const present = find().backgroundColor
  find().backgroundColor = '#010203' // of the last run
  // The tenant's record is set before `start` runs, so the colours can't wait until it is told of:
  // they have to be worked out at the start as well.
  tenant.value = { tenantKey: 'tellimora' }
  channelLifecycle.start()
  tenant.value = {}
  expect(find().backgroundColor).toBe(present)
})
