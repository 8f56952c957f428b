/*
 * Checks how rowsOf turns the type and names of a document into the title, name and details of its
 * row.
 */
import { expect, test, vi } from 'vitest'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { rowsOf } from './documentRows'

// Each text is the last part of its key, so common.label.group reads group and the expected values
// need no language.
vi.mock('@/shell/languages/texts', () => ({ t: (key: string) => key.split('.').at(-1) }))

const names = { firstLevelName: { en: 'Harbour' }, secondLevelName: { en: 'Summer party' } }

// The first case has an empty type and no names at all, which makes it a chat.
test.each<[Partial<DocumentMetadata>, string, string, string]>([
  [{ type: '', firstLevelName: undefined, secondLevelName: undefined }, 'group', 'chat', ''],
  [{ type: 'event' }, 'group / event', 'Harbour', 'event: Summer party'],
  [{ type: 'article' }, 'channel', 'Harbour', 'post: Summer party'],
  [{ type: 'dispatch_mapping' }, 'personal_document', 'Harbour', 'Summer party'],
  [{ type: 'form', secondLevelName: undefined }, 'form', 'Harbour', ''],
])('a document of %o says where it comes from', (own, typeTitle, typeName, details) => {
  const document = { galleryId: 'd', filename: 'a.pdf', category: 'pdf', ...names, ...own } as DocumentMetadata
  expect(rowsOf([document])).toMatchObject([{ typeTitle, typeName, details }])
})
