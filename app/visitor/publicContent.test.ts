// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { calendarCache } from '@/calendar/data/calendarCache'
import * as formTemplateUpdates from '@/form/data/formTemplateUpdates'
import { LinkCacheService } from '@/link/data/LinkCacheService'
import { MapCacheService } from '@/place/data/MapCacheService'
import { appEvents } from '@/shell/events'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { PublicOverviewCacheService as posts } from './posts/PublicOverviewCacheService'
import { postsOf } from '../../backend/channel/posts'
import { publicContent } from './publicContent'

const backend = useBackend(() => {
  for (const service of [calendarCache, formTemplateUpdates, LinkCacheService, MapCacheService]) service.start()
})
beforeEach(() => backend.cause('reset'))
// Gives back the real clock: two tests fix Date.now 61 s ahead, which would distort the age of
// later answers.
afterEach(() => vi.restoreAllMocks())

/**
 * The ids in the order in which visitors get them: sorted by name, but the links as the
 * organisation has them.
 */
const names = () => [
  publicContent.forms().map(({ formTemplate }) => formTemplate.id),
  publicContent.calendars().map(({ calendar }) => calendar.id),
  publicContent.maps().map(({ map }) => map.id),
  publicContent.links().map(({ link }) => link.id),
]
const RELEASED = [['t3', 't4'], ['k1'], ['m1'], ['l1', 'l4']]

test('visitors have what is released, before a session as after it', async () => {
  appEvents.send('user:signout') // the start page does
  await vi.waitFor(() => expect(names()).toEqual(RELEASED))
  await backend.signInHere('tom')
  // Tom's session shows more than is released, such as 8 forms instead of 2, so the numbers are
  // enough to tell the two lists apart.
  await vi.waitFor(() => expect(names().map((ids) => ids.length)).toEqual([8, 2, 2, 5]))
  await backend.signOutHere()
  await vi.waitFor(() => expect(names()).toEqual(RELEASED))
})

test('posts stay when the server fails, and come when they are asked for anew', async () => {
  const log = vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  const load = posts.getPublicArticlesLoadingPromise
  await backend.cause('fail', { status: 500, times: 1, match: 'article/public' })
  await expect(load()).rejects.toThrow('500')
  await expect(load()).rejects.toThrow('500') // the same answer
  // One entry in the log for two rejected calls: the second got the kept promise and loaded
  // nothing.
  expect([posts.getLoadingState(), log.mock.calls.length]).toEqual(['posts_loading_error', 1])

  const loaded = await load(true)
  expect(loaded.map(({ article }) => article.publicEnabled && article.published)).toEqual(Array(5).fill(true))
  // Asked for anew, a failure is shown as an error even though posts are there, and they stay in
  // the list.
  await backend.cause('fail', { status: 500, times: 1, match: 'article/public' })
  await expect(load(true)).rejects.toThrow('500')
  expect([posts.getLoadingState(), posts.getPublicArticles()]).toEqual(['posts_loading_error', loaded])

  // Readers of an open page have asked for nothing: they aren't told of a minute without an answer.
  await load(true)
  await backend.cause('fail', { status: 500, times: 1, match: 'article/public' })
  // The kept answer is now too old, so load() asks the server without anew. As the state is still
  // posts_loaded, the failure is swallowed and the five posts come back.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 61_000)
  expect([(await load()).length, posts.getLoadingState()]).toEqual([5, 'posts_loaded'])
})

const ids = async (anew?: boolean) =>
  (await posts.getPublicArticlesLoadingPromise(anew)).map(({ article }) => article.id)

test('visitors who come back to an open page see the posts of today', async () => {
  const before = await ids(true)
  postsOf(backend.tenant()).get('c1a18')!.publicEnabled = true
  expect(await ids()).toEqual(before) // a moment later the same list serves the next screen
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 61_000)
  const [shown] = posts.getPublicArticles()
  expect((await ids()).filter((id) => !before.includes(id))).toEqual(['c1a18'])
  // toContain compares by identity: a post whose JSON hasn't changed must keep its very wrapper,
  // and an equal new one would fail here.
  expect(posts.getPublicArticles()).toContain(shown) // whose video goes on
})

// Neither the clock nor anew forces the second load. It is hadUser() of the last one that does,
// else the answer kept for 50 s would come back without c1a18.
test('whoever signs out sees what was released to visitors meanwhile', async () => {
  const before = await ids(true)
  await backend.signInHere('mara')
  postsOf(backend.tenant()).get('c1a18')!.publicEnabled = true
  await backend.signOutHere()
  const after = await ids()
  expect(after.filter((id) => !before.includes(id))).toEqual(['c1a18'])
})
