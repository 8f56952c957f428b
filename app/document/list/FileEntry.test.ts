/*
 * Mounts a file entry with author info and checks how its upload line ends, for a named uploader
 * and for 'unknown'.
 */
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { beforeAll, expect, test } from 'vitest'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import FileEntry from './FileEntry.vue'

beforeAll(() => ZvLanguageService.setLanguage('en'))

// The closing $ matters: without it the second pattern would also accept a day that is followed by
// an hour.
test.each([
  ['u1', /Dec 28, 2020 12:00 AM$/],
  ['unknown', /Dec 28, 2020$/],
])('no hour stands beside a file without a name (uploaded by %s)', (uploadBy, expected) => {
  const document = { galleryId: 'd1', filename: 'a.pdf', uploadBy, uploadAt: '2020-12-28T00:00:00' }
  const props = { document, settings: { showAuthorInfo: true }, isRevealed: false, medium: {} }
  const entry = mount(FileEntry, { props, global: { plugins: [Quasar] } })
  expect(entry.get('.file__upload').text()).toMatch(expected)
})
