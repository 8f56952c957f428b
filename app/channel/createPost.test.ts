/*
 * Checks which editor a new post opens, when the choice of a channel is skipped, what becomes of
 * an unsent post without a channel, and which later posts survive a new first page. The dialogs
 * are replaced on `ZvModalService` by functions that resolve at once, so the tests see only which
 * one was asked for and with what.
 */
import { expect, test, vi } from 'vitest'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { ArticleWrapper, ChannelWrapper } from './ChannelWrapper'
import { createPost, editUnsentPost } from './createPost'
import { ChannelCacheService } from './data/ChannelCacheService'
import { unsentPosts, type UnsentPost } from './data/unsentPosts'
import { withLaterPages } from './my-news/MyNewsController'

test.each([
  ['full', { isCurrentUserChannelOwner: true }, false],
  ['full', { isCurrentUserChannelAuthor: true }, true],
  ['short', {}, true],
  [undefined, {}, false],
])('the %s editor for %o', async (editor, rights, articleCreateForEveryoneEnabled) => {
  const wrapper = { channel: { articleCreateForEveryoneEnabled }, ...rights } as unknown as ChannelWrapper
  const opened = vi.fn<(name: string) => void>()
  // Notes the editor's name only when the dialog is really asked for, so a row without rights ends
  // with an empty list.
  const open = (name: string) => () => Promise.resolve(void opened(name))
  Object.assign(ZvModalService, {
    showChooseChannel: () => Promise.resolve(wrapper),
    showEditChannelArticle: open('full'),
    showEditSimplePost: open('short'),
  })
  await createPost()
  expect(opened.mock.calls.flat()).toEqual(editor ? [editor] : [])
})

test('whoever can write in one channel only is not asked which', async () => {
  // "c2" gives no right to write and is filtered out, which leaves one channel and no question.
  const wrapper = { channel: { id: 'c1' }, isCurrentUserChannelOwner: true } as ChannelWrapper
  const closed = { channel: { id: 'c2' } } as ChannelWrapper
  vi.spyOn(ChannelCacheService, 'getCachedChannels').mockReturnValue([closed, wrapper])
  const showChooseChannel = vi.fn<() => Promise<null>>().mockResolvedValue(null)
  const showEditChannelArticle = vi.fn<(parameters: object) => Promise<null>>().mockResolvedValue(null)
  Object.assign(ZvModalService, { showChooseChannel, showEditChannelArticle })
  await createPost()
  expect(showEditChannelArticle).toHaveBeenCalledWith({ channelWrapper: wrapper })
  // Now no channel is writable, so there is no first one to take and the dialog has to be asked.
  wrapper.isCurrentUserChannelOwner = false
  await createPost()
  expect(showChooseChannel).toHaveBeenCalledTimes(1)
  vi.restoreAllMocks()
})

test('whoever can write in no channel any more gets the words of an unsent post back', async () => {
  const shown = vi.spyOn(ZvPopupService, 'show').mockResolvedValue(undefined as never)
  const texts = { heading: 'Quay 4', subHeading: '', teaserText: '', contentText: '<p>Renewed</p>' }
  const article = { id: '', languages: { en: texts } }
  // Its channel isn't held and none is writable, so the words come back in a popup: empty texts
  // are left out and the content loses its tags, which gives "Quay 4" and "Renewed" on two lines.
  // The post is forgotten only after that.
  const post = unsentPosts.add({ cmId: '1', createdAt: '', channelId: 'gone', article } as unknown as UnsentPost)
  await editUnsentPost(post)
  expect(shown.mock.calls[0]![1]).toMatch(/Quay 4\s+Renewed/)
  expect(unsentPosts.all()).toEqual([])
})

// In the second row the two lists share no post, so nothing tells whether they join without a gap,
// and nothing is kept.
test.each([
  ['n a b', 'a b c d', 'c'], // "d" has been withdrawn
  ['x y z', 'a b c', ''],
  ['c a', 'a b c', 'b'], // "c" has come out anew
  ['a b', '', ''],
])('the new first page "%s" over "%s" keeps "%s" of the later ones', (first, held, expected) => {
  // The callback uses `post` from the next line; that works because it first runs inside
  // `withLaterPages`.
  vi.spyOn(ChannelCacheService, 'findArticle').mockImplementation((id) => post(id, id !== 'd'))
  const post = (id: string, published = true) => ({ article: { id, published } }) as ArticleWrapper
  const posts = (ids: string) => (ids ? ids.split(' ').map((id) => post(id)) : [])
  const later = withLaterPages(posts(first), posts(held))
  expect(later.map(({ article }) => article.id).join(' ')).toBe(expected)
})
