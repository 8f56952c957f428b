import { expect, test, vi } from 'vitest'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { ArticleWrapper, ChannelWrapper } from './ChannelWrapper'
import { createPost } from './createPost'
import { ChannelCacheService } from './data/ChannelCacheService'
import { withLaterPages } from './my-news/MyNewsController'

test.each([
  ['full', { isCurrentUserChannelOwner: true }, false],
  ['full', { isCurrentUserChannelAuthor: true }, true],
  ['short', {}, true],
  [undefined, {}, false],
])('the %s editor for %o', async (editor, rights, articleCreateForEveryoneEnabled) => {
  const wrapper = { channel: { articleCreateForEveryoneEnabled }, ...rights } as unknown as ChannelWrapper
  const opened = vi.fn<(name: string) => void>()
  const open = (name: string) => () => Promise.resolve(void opened(name))
  Object.assign(ZvModalService, {
    showChooseChannel: () => Promise.resolve(wrapper),
    showEditChannelArticle: open('full'),
    showEditSimplePost: open('short'),
  })
  await createPost()
  expect(opened.mock.calls.flat()).toEqual(editor ? [editor] : [])
})

test.each([
  ['n a b', 'a b c d', 'c'], // "d" has been withdrawn
  ['x y z', 'a b c', ''],
  ['c a', 'a b c', 'b'], // "c" has come out anew
  ['a b', '', ''],
])('the new first page "%s" over "%s" keeps "%s" of the later ones', (first, held, expected) => {
  vi.spyOn(ChannelCacheService, 'findArticle').mockImplementation((id) => post(id, id !== 'd'))
  const post = (id: string, published = true) => ({ article: { id, published } }) as ArticleWrapper
  const posts = (ids: string) => (ids ? ids.split(' ').map((id) => post(id)) : [])
  const later = withLaterPages(posts(first), posts(held))
  expect(later.map(({ article }) => article.id).join(' ')).toBe(expected)
})
