/*
 * Finds entries in state ERROR whose stored file has the same bytes as a file just picked under a
 * name that an entry without an error carries. Cheap tests come first: names, then sizes, then
 * bytes, and a stored file is fetched only for an entry that can still match.
 */
import { DocumentDataService } from '@/document/data/DocumentDataService'
import { fileOf, type DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import type { DocumentDispatchMappingEntry } from '../data/Dispatch'

const isSame = (one: Uint8Array, other: Uint8Array) =>
  one.length === other.length && one.every((byte, place) => byte === other[place])

/** What was for nobody, and was now added once more under a name that has found its person. */
export async function renamedAmong<Entry extends DocumentDispatchMappingEntry>(
  entries: readonly Entry[],
  picked: readonly DocumentForUploadResult[],
) {
  const arrived = new Set(entries.flatMap(({ state, documentName }) => (state === 'ERROR' ? [] : documentName)))
  const added = picked.filter(({ fileInfo }) => arrived.has(fileInfo.filename)).map(fileOf)
  const names = new Set(picked.map(({ fileInfo }) => fileInfo.filename)) // everybody can get the same, all at once

  async function isAdded({ id: firstLevelKey, documentGalleryId = '', mimeType }: Entry) {
    const record = { type: 'dispatch_mapping' as const, firstLevelKey, galleryId: documentGalleryId, mimeType }
    const stored = DocumentDataService.getDocument(record)
    const bytes = await stored.then((content) => new Uint8Array(content)).catch(() => undefined) // it stays in the list
    // A failed fetch leaves bytes undefined, which equals no size, so such an entry is not
    // reported as renamed.
    for (const file of added)
      if (file.size === bytes?.length && isSame(bytes, new Uint8Array(await file.arrayBuffer()))) return true
    return false
  }
  const renamed: Entry[] = []
  // With nothing added no entry is looked at; otherwise the stored files are fetched one after
  // another.
  for (const entry of added.length ? entries : [])
    if (entry.state === 'ERROR' && entry.documentGalleryId && !names.has(entry.documentName) && (await isAdded(entry)))
      renamed.push(entry)
  return renamed
}
