/*
 * Runs the controller of a post's comments inside an effect scope, without any screen, and checks
 * which answers it takes over and when it marks comments as seen. The loader is spied on and the
 * resume hook is replaced, so each test decides which answer arrives and when the reader comes
 * back. Stopping the scope at the end keeps a controller's watcher from reacting in a later test.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { effectScope, reactive } from 'vue'
import { BadgeCacheService } from '@/notification/badge/BadgeCacheService'
import { appEvents } from '@/shell/events'
import { later } from '@/testing/later'
import type { CommentWrapper } from '../ChannelWrapper'
import { ChannelCacheService } from '../data/ChannelCacheService'
import { useCommentsController } from './CommentsController'

/**
 * Holds the callback that the latest controller gave to the replaced hook; calling it plays the
 * reader's return. It is assigned only when a controller is created, so it doesn't matter that
 * Vitest runs `vi.mock` before this line.
 */
let comeBack: () => unknown
vi.mock('@/shell/update/refreshWhileShown', () => ({
  useResumeWhileShown: (_key: string, resumed: () => unknown) => void (comeBack = resumed),
}))

const comment = (commentId: string) => ({ comment: { commentId } }) as CommentWrapper
/**
 * `rose` says yes to every key, so the controller gets past its check for `articleCommentNewList`
 * and loads.
 */
const news = { topId: 'c', rose: () => true, isReset: false }

test('an own comment stays when an answer comes that was on its way before', async () => {
  const load = vi.spyOn(ChannelCacheService, 'loadArticleComments').mockResolvedValueOnce([comment('a')])
  const scope = effectScope()
  const channelWrapper = { channel: { id: 'c' } } as never
  const { comments, add, remove } = scope.run(() =>
    useCommentsController(channelWrapper, { article: { id: 'p' } } as never, () => undefined),
  )!
  await flushPromises()

  // The event starts a request that hangs on `old`. Adding "own" and removing "a" raise the count
  // of changes from 0 to 2, so the late answer "a, b" is dropped and the controller asks once
  // more, which brings "b, own".
  const old = later<CommentWrapper[]>()
  load.mockReturnValueOnce(old.promise).mockResolvedValueOnce([comment('b'), comment('own')])
  appEvents.send('badges:channels', news)
  add(comment('own'))
  remove(comment('a'))
  old.resolve([comment('a'), comment('b')])
  await flushPromises()
  expect(comments.value.map((wrapper) => wrapper.comment.commentId)).toEqual(['b', 'own'])
  scope.stop()
})

test('comments that came in the background are seen when their reader is back', () => {
  vi.spyOn(ChannelCacheService, 'loadArticleComments').mockResolvedValue([])
  vi.spyOn(ChannelCacheService, 'clearArticleBadges').mockReturnValue()
  const seen = vi.spyOn(BadgeCacheService, 'resetBadgeChannelArticleNewForOneArticle').mockReturnValue()
  // This badge belongs to another post, so the first return marks nothing.
  const badges = { articleCommentNewList: [{ id: 'b', parentId: 'other' }] }
  const scope = effectScope()
  scope.run(() => useCommentsController({ badges } as never, { article: { id: 'p' } } as never, () => undefined))
  comeBack()
  expect(seen).not.toHaveBeenCalled()
  badges.articleCommentNewList.push({ id: 'a', parentId: 'p' })
  comeBack()
  scope.stop()
  expect(seen).toHaveBeenCalledTimes(1)
})

test('whoever does not follow an open post sees its new comments, and no longer those that were taken out', async () => {
  const load = vi.spyOn(ChannelCacheService, 'loadArticleComments').mockResolvedValueOnce([comment('a')])
  // Must be reactive: the controller watches the number and the date through getters, and a plain
  // object would never wake it.
  const articleWrapper = reactive({ article: { id: 'p', countComments: 1, lastModified: '0' } })
  const scope = effectScope()
  const { comments } = scope.run(() =>
    useCommentsController({ channel: { id: 'c' } } as never, articleWrapper as never, () => undefined),
  )!
  await flushPromises()
  load.mockResolvedValueOnce([comment('a'), comment('b')])
  articleWrapper.article = { id: 'p', countComments: 2, lastModified: '1' }
  await flushPromises()
  expect(comments.value.map((wrapper) => wrapper.comment.commentId)).toEqual(['a', 'b'])
  load.mockResolvedValueOnce([comment('b'), comment('c')])
  // "a" went while "c" came, so the number stays at 2 and only the new `lastModified` causes this
  // load.
  articleWrapper.article = { id: 'p', countComments: 2, lastModified: '2' }
  await flushPromises()
  scope.stop()
  expect(comments.value.map((wrapper) => wrapper.comment.commentId)).toEqual(['b', 'c'])
})
