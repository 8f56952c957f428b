// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { later } from '@/testing/later'
import { effectScope } from 'vue'
import { afterEach, expect, test, vi } from 'vitest'
import { channelsOf } from '../../../backend/channel/channels'
import { NavigationService } from '@/navigation/NavigationService'
import { BadgeCacheService } from '@/notification/badge/BadgeCacheService'
import { router } from '@/shell/router'
import { subjects } from '@/shell/subjects'
import { ChannelCacheService } from '../data/ChannelCacheService'
import { useChannelController } from './ChannelController'

// There is no component to mount here, so the screen counts as entered during setup. left never
// runs, so a badge reset has to come from takeNote.
vi.mock('@/shell/useViewEvents', () => ({ useViewEvents: ({ entered }: { entered?: () => void }) => entered?.() }))
vi.mock('@/shell/update/refreshWhileShown', () => ({
  useRefreshWhileShown: () => undefined,
  useResumeWhileShown: () => undefined,
}))

const backend = useBackend(ChannelCacheService.start)
afterEach(() => backend.signOutHere())

test('a notification of one post leaves the news of the others to whoever closes it, however long it loads', async () => {
  await backend.signInHere('tom')
  // With the channel in the cache, doRefresh loads its posts; without it, it would take the path
  // through load.
  await vi.waitUntil(() => ChannelCacheService.getChannelWrapper('c1'))
  const seen = vi.spyOn(BadgeCacheService, 'resetBadgeChannelArticleNew')
  vi.spyOn(router, 'replace').mockResolvedValue()
  const post = later()
  const showArticle = vi.spyOn(subjects.channel!, 'showArticle').mockReturnValue(post.promise)

  NavigationService.navigateToPost('c1', 'c1a25')
  const scope = effectScope()
  const { doRefresh } = scope.run(() => useChannelController('c1'))!
  await doRefresh()
  // The posts are loaded by now, but the linked one still covers the list, so takeNote has only
  // set isNoteDue. The controller's watcher calls it again when isCovered changes.
  expect([showArticle.mock.calls.length, seen.mock.calls.length]).toEqual([1, 0])
  post.resolve()
  await vi.waitFor(() => expect(seen).toHaveBeenCalled())
  // Ends the watchers and the router hook that the controller has registered.
  scope.stop()
})

test('whoever opens a channel sees the name that it has now', async () => {
  await backend.signInHere('tom')
  await vi.waitUntil(() => ChannelCacheService.getChannelWrapper('c1'))
  // The cache already holds the old name, so the new one must come from a reload, which enter
  // starts without awaiting it.
  channelsOf(backend.tenant()).get('c1')!.names = { en: 'Latest', de: 'Aktuelles' }
  const scope = effectScope()
  const { channelWrapper } = scope.run(() => useChannelController('c1'))!
  await vi.waitFor(() => expect(channelWrapper.value!.name).toBe('Latest'))
  scope.stop()
})
