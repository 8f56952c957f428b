/*
 * Checks the rules behind the document list mostly as plain functions, without mounting a
 * component: what a click does, how documents are sorted and limited, how sizes and readers are
 * worded, and which actions a person is offered. The last test goes through the action sheet
 * service and reads what reached the mocked showActions.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Config } from '@/shell/config'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { UserService } from '@/shell/session/UserService'
import { showActions } from '@/ui/modal/showActions'
import type { DocumentMetadata } from '../data/DocumentMetadata'
import { arrange, nameKey, tileLimit } from './arrange'
import { resultOfClick, type ClickArea, type ClickResult, type ClickSettings } from './clickRules'
import { DocumentActionSheetDownloadAndMoreService } from './DocumentActionSheetDownloadAndMoreService'
import { actionsOf, type DocumentRights } from './documentActions'
import { readsText, sizeText } from './documentTexts'

// The service chains catch onto the result, so the mock has to return a promise.
vi.mock('@/ui/modal/showActions', () => ({ showActions: vi.fn<typeof showActions>().mockResolvedValue(undefined) }))

beforeEach(() => ZvLanguageService.start())
// The spy on getUserId must not outlast its test, and fileActions offers other entries when the
// build target isn't a browser.
afterEach(() => {
  vi.restoreAllMocks()
  Config.IsBuildTargetBrowser = true
})

const image: DocumentMetadata = { galleryId: 'i', isImage: true, category: 'image' }
const video: DocumentMetadata = { galleryId: 'v', category: 'video' }
const pdf: DocumentMetadata = { galleryId: 'p', category: 'pdf' }
const sheets = { showActionSheetForImages: true, showActionSheetForVideos: true }
/**
 * With previews hidden, a click on a picture's text gives 'open' where sheets alone gives
 * 'viewer'.
 */
const hidden = { ...sheets, hideImageAndVideoPreview: true }

// Each row holds one click and its two results, first in a browser, then on a device. The text of
// a file shows the difference: a browser opens it, while a device passes the click on to what lies
// around the entry.
test.each<[string, DocumentMetadata, ClickArea, ClickSettings, browser: ClickResult, device: ClickResult]>([
  ['nothing reacts', image, 'control', { disableClicks: true }, 'pass', 'pass'],
  ['an infected file', { ...pdf, virusFound: true }, 'control', {}, 'nothing', 'nothing'],
  ['the frame of a file', pdf, 'frame', {}, 'pass', 'sheet'],
  ['the text of a file', pdf, 'content', {}, 'open', 'pass'],
  ['the options of a file', pdf, 'control', {}, 'sheet', 'sheet'],
  ['a picture', image, 'control', {}, 'image', 'image'],
  ['a picture with options', image, 'control', sheets, 'sheet', 'sheet'],
  ['the text of a picture with options', image, 'content', sheets, 'viewer', 'pass'],
  ['the text of a picture without preview', image, 'content', hidden, 'open', 'pass'],
  ['a video that plays in its place', video, 'control', {}, 'sheet', 'nothing'],
  ['a hidden video', video, 'control', hidden, 'reveal', 'reveal'],
])('a click on %s', (_name, document, area, settings, browser, device) => {
  // The row of the hidden video needs false here: once revealed, the same click would give
  // 'sheet'.
  const click = { document, area, isRevealed: false }
  expect(resultOfClick({ ...click, isBrowser: true }, settings)).toBe(browser)
  expect(resultOfClick({ ...click, isBrowser: false }, settings)).toBe(device)
})

test('videos come before pictures, each as they were picked, and files by their names', () => {
  // Words are split where a small letter meets a capital and where letters meet digits, so
  // teilAnton2b becomes four words. Dots and hyphens separate words, and accents are dropped.
  expect(['Übersicht-2024', 'teilAnton2b', 'C.V. Café'].map(nameKey)).toEqual([
    'ubersicht 2024',
    'teil anton 2 b',
    'c v cafe',
  ])
  const record = (galleryId: string, kind: Partial<DocumentMetadata>, day: number) => ({
    ...kind,
    galleryId,
    filenameWithoutExtension: galleryId,
    uploadAt: `2026-01-0${day}T08:00:00Z`,
  })
  // The video comes last and 'Ä' after 'b', so the input order can't pass for the sorted one.
  const all = [
    record('b', pdf, 1),
    record('i1', image, 2),
    record('Ä', pdf, 3),
    record('i2', image, 4),
    record('v', video, 1),
  ]
  const ids = (documents: DocumentMetadata[]) => documents.map(({ galleryId }) => galleryId).join()
  const { media, files } = arrange(all, { sortVideoAndImageAtTheTop: true })
  expect([ids(media), ids(files)]).toEqual(['v,i1,i2', 'Ä,b'])
  // Videos that offer a sheet leave the grid and are sorted among the files by name.
  expect(ids(arrange(all, { sortVideoAndImageAtTheTop: true, showActionSheetForVideos: true }).files)).toBe('Ä,b,v')
  // Without a grid the newest comes first, from day 4 down to day 1; b and v share day 1 and keep
  // their order.
  expect(ids(arrange(all, {}).files)).toBe('i2,Ä,i1,b,v')
  // Numbers are compared by value, so 9 comes before 10; as plain text, 10 would come first.
  const papers = ['Item 10', 'Item 9', 'Item 1b'].map((name) => record(name, pdf, 1))
  expect(ids(arrange(papers, { sortVideoAndImageAtTheTop: true }).files)).toBe('Item 1b,Item 9,Item 10')
  // What has only been announced is the newest.
  expect(ids(arrange([all[0]!, { galleryId: 'n' }, ...all.slice(1)], {}).files)).toBe('n,i2,Ä,i1,b,v')

  // Three videos fill the limit of 3 on a narrow screen, so a fourth tile is added for a picture.
  expect(tileLimit([video, video, video, image], 400)).toBe(4)
  expect([753, 754].map((width) => tileLimit(media, width))).toEqual([3, 4])
})

test('sizes and readers in words', () => {
  // 90 bytes would round to 0 KB but are raised to 1, while an empty file stays at 0. One byte
  // below 1024 * 1024 still counts in KB and rounds to 1,024.
  const sizes = [0, 90, 900_000, 1_048_575, 1_048_576]
  expect(sizes.map(sizeText)).toEqual(['0 KB', '1 KB', '879 KB', '1,024 KB', '1.0 MB'])
  // Without a total the readers are counted in words; with a total of 7 the text becomes a
  // fraction. A missing list counts as no readers.
  const one = { ...pdf, reads: [{ userId: 'u1' }] }
  expect([readsText(one), readsText(one, 7), readsText(pdf)]).toEqual([
    'Opened by 1 person',
    'Opened by 1/7',
    'Opened by 0 people',
  ])
})

/**
 * The empty type makes it a plain document of a group, and important with active gives the owner
 * 'Set inactive'.
 */
const file: DocumentMetadata = {
  galleryId: 'd',
  uploadByUserId: 'u1',
  type: '',
  mimeType: 'application/pdf',
  important: true,
  active: true,
}
/**
 * All rights are granted, so the rows below differ by ownership, uploader, type and MIME type.
 */
const everything = {
  isEditable: true,
  isDeletable: true,
  allowStatistics: true,
  onJump: vi.fn<() => void>(),
  onDelete: vi.fn<() => void>(),
}

// In the second row u1 is the uploader but not the owner: editing, statistics and deleting stay,
// 'Set inactive' goes, and text/plain costs 'Open file'. In the last two rows u2 is neither, so
// what changes only the owner or uploader may do is missing.
test.each<[string, DocumentMetadata, Partial<DocumentRights>, userId: string, actions: string]>([
  [
    'an owner',
    file,
    { isOwner: true, onQuote: vi.fn<() => void>() },
    'u2',
    'Jump to group, Open file, Download file, Quote, Edit document info, Show statistics, Set inactive, Delete document',
  ],
  [
    'its uploader',
    { ...file, mimeType: 'text/plain' },
    {},
    'u1',
    'Jump to group, Download file, Edit document info, Show statistics, Delete document',
  ],
  ['somebody else', { ...file, type: 'article' }, {}, 'u2', 'Show post, Open file, Download file'],
  ['the receiver of a personal document', { ...file, type: 'dispatch_mapping' }, {}, 'u2', 'Open file, Download file'],
])('%s may do with a document', (_who, document, rights, userId, actions) => {
  vi.spyOn(UserService, 'getUserId').mockReturnValue(userId)
  const offered = actionsOf(document, { ...everything, ...rights })
  expect(offered.map(({ text }) => text).join(', ')).toBe(actions)
})

// No group is found under 'hidden', so the service falls back to the rights that hold nothing but
// the jump. toMatchObject also compares the length of arrays, so an additional entry such as
// 'Delete document' would fail the test.
test('a document of a chat that is not held can be opened, and so can the chat', () => {
  const document = { ...file, groupId: 'hidden', firstLevelKey: 'hidden' }
  DocumentActionSheetDownloadAndMoreService.showGenericDocumentActionSheet(document, { withJump: true })
  expect(vi.mocked(showActions).mock.lastCall?.[1]).toMatchObject([
    { text: 'Jump to group' },
    { text: 'Open file' },
    { text: 'Download file' },
  ])
})
