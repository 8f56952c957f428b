// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { effectScope } from 'vue'
import { expect, test, vi } from 'vitest'
import { openPost } from '@/channel/post/openPost'
import { router } from '@/shell/router'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { postsOf } from '../../../backend/channel/posts'
import { PublicOverviewCacheService } from './PublicOverviewCacheService'
import { usePublicPosts } from './usePublicPosts'

// No view is mounted here, so the mock calls entered at once, and the function it returns says
// that the view is shown.
vi.mock('@/shell/useViewEvents', () => ({
  useViewEvents: ({ entered }: { entered: () => void }) => (entered(), () => true),
}))

// With a pause of 0 ms the next try after a failure comes at once, and the test of the absent
// server needn't wait for it.
vi.mock('@/shell/update/lifecycle', async (load) => ({ ...(await load<object>()), pauseAfter: () => 0 }))
vi.mock('@/channel/post/openPost')
const opened = vi.mocked(openPost)

const backend = useBackend()

test('links open posts of the page that is open, also those that are newer than its list, and say of others that they are not public', async () => {
  router.addRoute({ path: '/public/overview/c1', component: {} })
  await router.replace('/public/overview/c1')
  const scope = effectScope()
  scope.run(usePublicPosts)
  await PublicOverviewCacheService.getPublicArticlesLoadingPromise()
  // Made public after the list has loaded: the first search misses c1a18, and it takes the second
  // one, which loads anew, to find it.
  postsOf(backend.tenant()).get('c1a18')!.publicEnabled = true
  // c1a19 comes twice, since the query is emptied after each link: the same id must then count as
  // a change again.
  for (const id of ['c1a19', 'c1a18', 'c1a19']) {
    opened.mockClear()
    await router.replace(`/public/overview/c1?articleId=${id}`)
    await vi.waitFor(() => expect(opened).toHaveBeenCalledOnce())
    expect(opened.mock.lastCall![0].articleWrapper.article.id).toBe(id)
    expect(router.currentRoute.value.query).toEqual({})
  }

  const asked = vi.spyOn(ZvPopupService, 'confirm').mockResolvedValue(false)
  await router.replace('/public/overview/c1?articleId=c1a25')
  await vi.waitFor(() => expect(asked).toHaveBeenCalledOnce())
  expect(asked.mock.lastCall![1]).toMatch(/isn’t public/)
  scope.stop()
})

test('visitors who have come while the server was away see the posts once it is back', async () => {
  await backend.cause('fail', { match: 'article/public', status: 502, times: 3 })
  await expect(PublicOverviewCacheService.getPublicArticlesLoadingPromise(true)).rejects.toThrow('502')
  // The state is an error before the composable begins, so its watch has to run immediately to
  // start the timer for another try.
  const scope = effectScope()
  const { errorKey } = scope.run(usePublicPosts)!
  expect(errorKey.value).toBeTruthy()
  await vi.waitFor(() => expect(PublicOverviewCacheService.getLoadingState()).toBe('posts_loaded'))
  scope.stop()
})

test('visitors who come back to their tab see what has come out meanwhile', async () => {
  await PublicOverviewCacheService.getPublicArticlesLoadingPromise(true)
  const scope = effectScope()
  const { articles } = scope.run(usePublicPosts)!
  const ids = () => articles.value.map(({ article }) => article.id)
  expect(ids()).not.toContain('c1a17')
  postsOf(backend.tenant()).get('c1a17')!.publicEnabled = true
  // 61 s are more than the 50 s for which the last answer is kept; without the jump the event
  // would bring the old list again.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 61_000)
  document.dispatchEvent(new window.Event('visibilitychange'))
  await vi.waitFor(() => expect(ids()).toContain('c1a17'))
  scope.stop()
})
