// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { ContentDataService } from '../data/ContentDataService'
import { ChannelCacheService } from '../data/ChannelCacheService'
import { popups } from '@/ui/modal/popups'
import * as articleDates from '../data/articleDates'
import type { Article } from '../data/Channel'
import { usePostEditor } from './usePostEditor'

const backend = useBackend(ChannelCacheService.start)
const scope = effectScope()
const HOUR = 3_600_000
/**
 * Counts whole hours since 1970, rounded up. At 10:20 UTC the next hour is 11:00, so `inHours(3)`
 * is 14:00: at least three hours ahead and less than four. Full hours also compare exactly after
 * they were written to a post and read back.
 */
const nextHour = Math.ceil(Date.now() / HOUR)
const inHours = (hours: number) => new Date((nextHour + hours) * HOUR)

beforeEach(() => backend.signInHere('lea'))
// The tests change the time zone, and it is put back even when one of them fails midway.
afterEach(() => vi.unstubAllEnvs())

const load = (id: string) => ContentDataService.loadArticle('c1', id)
const startOf = (post: Article) => articleDates.read(post, 'publishedScheduledStart')

async function openEditor(id?: string) {
  const channelWrapper = (await ChannelCacheService.getOrLoadChannelWrapper('c1'))!
  const articleWrapper = id ? await ChannelCacheService.loadArticle(channelWrapper, id) : undefined
  const closed = vi.fn<() => void>()
  const settings = { simplePost: false, flush: () => Promise.resolve() }
  const editor = scope.run(() => usePostEditor({ channelWrapper, articleWrapper }, closed, settings))!
  // Changes only the form; nothing is sent before the editor saves.
  const plan = (at: Date) => void (editor.post.publishedScheduledStart = articleDates.write(editor.post, at))
  return { editor, closed, plan }
}

/** Does what asks something, and answers it. */
async function answering(isYes: boolean, act: () => Promise<unknown>) {
  // Questions may be left in the list, so the one that `act` brings up is the first after those
  // counted here.
  const before = popups.length
  // Not awaited yet: it can't finish before the question is answered.
  const acting = act()
  const question = await vi.waitUntil(() => popups[before])
  const title = question.title
  question.answer(isYes)
  await acting
  return title
}

async function newDraft() {
  const { editor } = await openEditor()
  editor.write(editor.language, { optionalTitle: 'Open day', content: '<p>Come!</p>', embeddedGalleryIds: [] })
  await editor.save()
  // The editor's save doesn't return the post, so its id is looked up: the drafts are sorted by
  // creation, latest first.
  return (await ContentDataService.loadChannelArticlesInStateDraft('c1')).sort((a, b) =>
    a.createdAt < b.createdAt ? 1 : -1,
  )[0]!.id
}

it('a draft that gets a date later comes out then, for colleagues elsewhere at the same moment', async () => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  const id = await newDraft()
  const first = await openEditor(id)
  first.plan(inHours(3))
  // The draft is neither out nor scheduled, so the button publishes, which with a date ahead means
  // planning.
  expect(await answering(true, first.editor.saveOrPublish)).toBe('Schedule post?')
  expect(await load(id)).toMatchObject({ published: false, scheduledEnabled: true })

  // The same post is now read in another time zone, where the moment must be the same although the
  // clock there shows another hour.
  vi.stubEnv('TZ', 'America/New_York')
  expect(startOf(await load(id))).toEqual(inHours(3))
  const second = await openEditor(id)
  second.plan(inHours(2))
  // The post is already waiting, so the button merely saves the new date, and there is no question
  // to answer.
  await second.editor.saveOrPublish()
  vi.stubEnv('TZ', 'Europe/Berlin')
  expect(startOf(await load(id))).toEqual(inHours(2))
  // The date lies at least two hours ahead, so after one hour the post is still waiting. Another
  // 121 minutes make 181, past the three hours that it can be away at most.
  await backend.cause('clock', { minutes: 60 })
  expect((await load(id)).published).toBe(false)
  await backend.cause('clock', { minutes: 121 })
  expect((await load(id)).published).toBe(true)
  // Takes back the 60 and 121 minutes, as the clock belongs to the backend that all tests here
  // share.
  await backend.cause('clock', { minutes: -181 })
})

/** A post that waits for its date, in an editor in which it gets a later one. */
async function putOff() {
  const id = await newDraft()
  const planning = await openEditor(id)
  planning.plan(inHours(1))
  await answering(true, planning.editor.publish)
  const opened = await openEditor(id)
  // Typed but not saved: the server still has the date one hour ahead.
  opened.plan(inHours(30))
  return { id, ...opened }
}

it('who puts off a post that has come out meanwhile is told so, and withdraws it or lets it be', async () => {
  const { id, editor, closed } = await putOff()
  editor.post.languages.en!.heading = 'Open days'
  // The stored date is less than two hours away, so 130 minutes bring the post out, while the
  // editor still takes it for a waiting one.
  await backend.cause('clock', { minutes: 130 })
  expect(await answering(false, editor.save)).toBe('The post is already out')
  expect(closed).not.toHaveBeenCalled()
  // After a no the form takes over that the post is out and drops its date. The next save
  // therefore has nothing to ask and sends the heading.
  expect(editor.post).toMatchObject({ published: true, scheduledEnabled: false })
  await editor.save()
  expect(await load(id)).toMatchObject({ published: true, languages: { en: { heading: 'Open days' } } })
  await backend.cause('clock', { minutes: -130 })

  const other = await putOff()
  await backend.cause('clock', { minutes: 130 })
  await answering(true, other.editor.save)
  expect(other.closed).toHaveBeenCalled()
  const withdrawn = await load(other.id)
  // A yes withdraws the post and plans it again in one go, with the date thirty hours ahead.
  expect([withdrawn.published, withdrawn.scheduledEnabled, startOf(withdrawn)]).toEqual([false, true, inHours(30)])
  await backend.cause('clock', { minutes: -130 })
})

it('a post whose plan somebody has ended is planned anew by whoever gives it another date', async () => {
  const { id, editor } = await putOff()
  // Ends the plan past the open editor, whose form still says that the post is scheduled. That is
  // why a plain save has to ask below.
  await ContentDataService.publishArticle('c1', id, false)
  expect(await answering(true, editor.save)).toBe('Schedule post?')
  expect((await load(id)).scheduledEnabled).toBe(true)
})
