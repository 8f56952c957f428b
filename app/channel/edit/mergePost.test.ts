// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { extend } from 'quasar'
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { popups } from '@/ui/modal/popups'
import { saveMerged } from '@/ui/modal/saveMerged'
import { ArticleService } from '../ArticleService'
import type { ArticleWrapper } from '../ChannelWrapper'
import type { Article } from '../data/Channel'
import { ChannelCacheService } from '../data/ChannelCacheService'
import { ContentDataService } from '../data/ContentDataService'
import { mergePost } from './mergePost'
import { usePostEditor } from './usePostEditor'

/**
 * The tests below share one backend, so what one of them stores is what the next one finds.
 */
const backend = useBackend(ChannelCacheService.start)
/**
 * Asks for a single published post of channel c1, so the backend must hold at least one; the `!`
 * would otherwise hand on undefined.
 */
const newest = async () => (await ContentDataService.loadChannelArticlesInStatePublished('c1', undefined, 1))[0]!

/**
 * Copies the post deeply before editing it. A shallow copy would share its languages with
 * `before`, and a change would then also be in the base that the merge compares with, where it
 * could no longer be seen. The post needs German texts.
 */
function change(before: Article, edit: (texts: Article['languages'][string]) => void) {
  const post = extend<Article>(true, {}, before)
  edit(post.languages.de!)
  return post
}
/**
 * Writes as another user straight to the backend, past the services of the signed-in client. The
 * whole post is the body, so its other texts go along as they stand in the copy.
 */
const saveAsMara = (body: Article) =>
  backend.cause('act', {
    userId: 'u1',
    action: 'call',
    method: 'PUT',
    path: `content/v1/channel/c1/article/${body.id}`,
    body,
  })

it('of two who edit one post nobody undoes what the other has written, unless they want to', async () => {
  await backend.signInHere('lea')
  const before = await newest()
  // From here on `before` is out of date: the server has another contentText than the copy from
  // which both edits below start.
  await saveAsMara(change(before, (texts) => void (texts.contentText = '<p>Von Mara</p>')))

  // `send` only hands back what it gets, so the result shows what would be sent, and the server
  // keeps Mara's text for the second half of the test.
  const merged = (edited: Article) => saveMerged({ ...mergePost(before), edited, send: async (post) => post })
  // Lea changed the heading and Mara the contentText. No text was changed on both sides, so this
  // goes through without a question.
  const renamed = await merged(change(before, (texts) => void (texts.heading = 'Von Lea')))
  expect(renamed?.languages.de).toMatchObject({ heading: 'Von Lea', contentText: '<p>Von Mara</p>' })

  // Now contentText differs in all three: the old one, Lea's and Mara's. The promise stays open
  // until the question is answered, so it is awaited only further down.
  const rewritten = merged(change(before, (texts) => void (texts.contentText = '<p>Von Lea</p>')))
  const question = await vi.waitUntil(() => popups[0])
  question.answer(false)
  expect(await rewritten).toBeUndefined()
})

it('what was changed in a draft reaches nobody unasked when the draft has come out meanwhile', async () => {
  await backend.signInHere('lea')
  const drafts = await ContentDataService.loadChannelArticlesInStateDraft('c1')
  const draft = drafts.find(({ publishedScheduledStart }) => publishedScheduledStart)
  // 43,200 minutes are thirty days, which takes the clock past the draft's date. The copy in hand
  // still says that the post is unpublished.
  await backend.cause('clock', { minutes: 30 * 24 * 60 })

  const channelWrapper = (await ChannelCacheService.getOrLoadChannelWrapper('c1'))!
  const article = change(draft!, (texts) => void (texts.heading = 'Halb fertig'))
  const saved = ArticleService.save({ channelWrapper, article, merging: mergePost(draft!) })
  const question = await vi.waitUntil(() => popups[0])
  question.answer(false)
  // With neither an articleWrapper nor a publishedAt in the result, the editor's save changes
  // nothing in the form and leaves it open.
  expect(await saved).toEqual({ done: false })
})

it('what somebody else has written stays when the editing goes on after a withdrawal and a failed publishing', async () => {
  const channelWrapper = (await ChannelCacheService.getOrLoadChannelWrapper('c1'))!
  const { id } = await newest()
  const articleWrapper = await ChannelCacheService.loadArticle(channelWrapper, id)
  const closed = vi.fn<() => void>()
  // The editor sets up a watcher outside a component, so it needs a scope that can be stopped at
  // the end.
  const scope = effectScope()
  const settings = { simplePost: false, flush: () => Promise.resolve() }
  const editor = scope.run(() => usePostEditor({ channelWrapper, articleWrapper }, closed, settings))!
  // Waits for a question and agrees to it. It has to run beside the action that asks, because that
  // action doesn't finish before the answer.
  const confirm = async () => (await vi.waitUntil(() => popups[0])).answer(true)
  const stored = () => ContentDataService.loadArticle('c1', id)

  // Written after the editor was opened, so this subheading isn't on Lea's screen.
  await saveAsMara(change(articleWrapper.article, (texts) => void (texts.subHeading = 'Von Mara')))
  editor.post.languages.de!.heading = 'Leas Titel'
  // The title isn't saved yet, so the editor stays open: it takes over the withdrawn record, but
  // keeps the old contents as its base, and the title still counts as a change.
  await Promise.all([editor.unpublish(), confirm()])
  // Only the publishing request fails, and only once. The texts go out in a request of their own,
  // which is why they are expected on the server below.
  await backend.cause('fail', {
    match: `PUT /service/content/v1/channel/c1/article/${id}/publish`,
    status: 500,
    times: 1,
  })
  await Promise.all([editor.publish(), confirm()])
  expect((await stored()).languages.de).toMatchObject({ heading: 'Leas Titel', subHeading: 'Von Mara' })

  // Built on what is stored now, so Lea's title stays in it, and a third text changes behind the
  // editor's back.
  await saveAsMara(change(await stored(), (texts) => void (texts.teaserText = 'Auch von Mara')))
  editor.post.languages.de!.heading = 'Leas neuer Titel'
  // The base must still be what Lea's screen showed. If it were the server's record, her old
  // subheading would look like a change of her own and would take Mara's back.
  await editor.save()
  expect(closed).toHaveBeenCalled()
  expect((await stored()).languages.de).toMatchObject({
    heading: 'Leas neuer Titel',
    subHeading: 'Von Mara',
    teaserText: 'Auch von Mara',
  })
  scope.stop()
})

it('what somebody else writes while the question before the publication is open stays', async () => {
  await backend.signInHere('lea')
  const channelWrapper = (await ChannelCacheService.getOrLoadChannelWrapper('c1'))!
  const { id } = (await ContentDataService.loadChannelArticlesInStateDraft('c1'))[0]!
  const stored = () => ContentDataService.loadArticle('c1', id)
  const scope = effectScope()
  const articleWrapper = { article: await stored() } as ArticleWrapper
  const settings = { simplePost: false, flush: () => Promise.resolve() }
  const editor = scope.run(() => usePostEditor({ channelWrapper, articleWrapper }, () => undefined, settings))!
  editor.post.languages.de!.heading = 'Leas Titel'
  // Questions may already stand in the list, so the new one is found by its position after them.
  const others = popups.length
  const publishing = editor.publish()
  const question = await vi.waitUntil(() => popups[others])
  // The question is open and the answer not given yet. A merge with a record read before this
  // moment would send the old subheading back.
  await saveAsMara(change(await stored(), (texts) => void (texts.subHeading = 'Von Mara')))
  question.answer(true)
  await publishing
  expect((await stored()).languages.de).toMatchObject({ heading: 'Leas Titel', subHeading: 'Von Mara' })
  scope.stop()
})
