import { effectScope, reactive } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { UploadDocumentService } from '@/document/upload/UploadDocumentService'
import { Config } from '@/shell/config'
import { additions } from '@/shell/http/additions'
import { later } from '@/testing/later'
import type { ArticleWrapper, ChannelWrapper } from '../ChannelWrapper'
import type { Channel } from '../data/Channel'
import { shownFiles } from '../post/shownFiles'
import { newPost, noTexts } from './postForm'
import { usePostFiles } from './usePostFiles'

const channel = { id: 'c1', articleNotificationTypes: [] as string[] } as Channel
const photo = (galleryId: string, minute = 0): DocumentMetadata => ({
  galleryId,
  isImage: true,
  uploadAt: `2026-12-31T08:0${minute}:00Z`,
})

beforeEach(() => {
  Config.isMobileOrTablet = true
})
afterEach(() => {
  Config.isMobileOrTablet = additions.areTaken = false
})

/** "a" came first; back ends of other kinds can't say that files keep their order. */
test.each([
  ['a new post', true, { filesInOrder: true }, '', 'x y z', 'x y z'],
  ['an older one, from the first new file on', true, {}, 'a b', 'b a x y z', 'b a x y z'],
  ['a back end that keeps no order', false, {}, 'a b', 'z y x b a', 'a b x y z'],
])(
  'photos stand as they were picked, whichever arrives first: %s',
  async (_name, areTaken, own, before, shown, stored) => {
    additions.areTaken = areTaken
    const documents = before.split(' ').filter(Boolean).map(photo)
    const languagesDocumentGalleryIds = { en: documents.map(({ galleryId }) => galleryId) }
    const article = { ...newPost(channel), ...own, languages: { en: noTexts() }, languagesDocumentGalleryIds }
    if (before) delete article.filesInOrder
    const post = reactive(article)
    const uploads = ['x', 'y', 'z'].map((id, index) => {
      const record = reactive(photo('', 5 + index))
      const { promise: done, resolve } = later<DocumentMetadata>()
      return { record, done, arrive: () => resolve(Object.assign(record, { galleryId: id })) }
    })
    vi.spyOn(UploadDocumentService, 'showChannelActionSheet').mockResolvedValue(uploads)
    const files = effectScope().run(() =>
      usePostFiles({
        channelWrapper: { channel } as ChannelWrapper,
        post,
        language: () => 'en',
        photoPlace: () => ({}),
        articleWrapper: { article: { ...article }, languagesArticleDocuments: { en: documents } } as ArticleWrapper,
      }),
    )!
    await files.add(new Event('click'))
    expect(files.isUploading).toBe(true)
    for (const place of [2, 0, 1]) uploads[place]!.arrive()
    await vi.waitFor(() => expect(files.isUploading).toBe(false))
    const ids = (list: DocumentMetadata[]) => list.map(({ galleryId }) => galleryId).join(' ')
    expect([ids(files.list), post.languagesDocumentGalleryIds.en!.join(' ')]).toEqual([shown, stored])
    expect(ids(shownFiles(post, files.all.en))).toBe(shown)
  },
)
