/*
 * Runs usePostFiles outside a component, with the picker, attach and uploadAhead replaced, and
 * checks the order of a post's files. Each case picks x, y and z, holds their uploads back, then
 * finishes them as z, x, y. The editor's list, the ids stored in the post and what shownFiles
 * gives must still have the expected order, and waitingFiles must be undefined once the last id is
 * there.
 */
import { effectScope, reactive } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { MimeTypeService } from '@/document/data/MimeTypeService'
import * as attachedFiles from '@/document/upload/attachedFiles'
import { DocumentActionSheetUploadService } from '@/document/upload/DocumentActionSheetUploadService'
import { Config } from '@/shell/config'
import { additions } from '@/shell/http/additions'
import { later } from '@/testing/later'
import type { ArticleWrapper, ChannelWrapper } from '../ChannelWrapper'
import type { Channel } from '../data/Channel'
import { shownFiles } from '../post/shownFiles'
import { newPost, noTexts, type PostForm } from './postForm'
import { usePostFiles } from './usePostFiles'

const channel = { id: 'c1', articleNotificationTypes: [] as string[] } as Channel
/**
 * The minute must be a single digit, or the timestamp is malformed. When this is passed to map,
 * the index becomes the minute, so a is from 08:00 and b from 08:01.
 */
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
    // Without the mark, keepOrder sorts the ids a b into the shown b a before x is appended, but
    // only where additions.areTaken is set.
    if (before) delete article.filesInOrder
    const post = reactive<PostForm>(article)
    const picked = ['x', 'y', 'z'].map((name) => ({ fileInfo: MimeTypeService.lookupFileInfo(name) }))
    vi.spyOn(DocumentActionSheetUploadService, 'showDocumentActionSheetWithCameraDirectionBack').mockResolvedValue(
      picked,
    )
    vi.spyOn(attachedFiles, 'attach').mockImplementation(({ fileInfo: { filename } }) => ({
      ...photo('', 5 + 'xyz'.indexOf(filename)),
      keptAs: `kept ${filename}`,
    }))
    const uploads: (() => void)[] = []
    vi.spyOn(attachedFiles, 'uploadAhead').mockImplementation((record) => {
      const { promise, resolve } = later<boolean>()
      uploads.push(() => {
        // The record comes in raw, and only a write through its proxy triggers the watcher that
        // swaps "kept x" for "x" in the post's ids.
        reactive(record).galleryId = record.keptAs!.slice(-1)
        resolve(true)
      })
      return promise
    })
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
    // add resolves before its files are taken, as each take first waits for the post's documents
    // to load.
    await vi.waitFor(() => expect(uploads).toHaveLength(3))
    expect(post.waitingFiles).toHaveLength(3)
    for (const place of [2, 0, 1]) uploads[place]!()
    // No waiting here: the watcher in usePostFiles flushes synchronously, within the write of the
    // last id.
    expect(post.waitingFiles).toBeUndefined()
    const ids = (list: DocumentMetadata[]) => list.map(({ galleryId }) => galleryId).join(' ')
    expect([ids(files.list), post.languagesDocumentGalleryIds.en!.join(' ')]).toEqual([shown, stored])
    expect(ids(shownFiles(post, files.all.en))).toBe(shown)
  },
)
