import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import type { Id } from '@/shell/records'
import type { GroupBadgeSummary } from '@/shell/Badge'

/** A mark can be seen for so long, in milliseconds, however often the user comes and goes. */
const SHOWN_FOR = 10_000

/**
 * Tells which documents are new and which ones the user was reminded of. The server forgets that as soon as the tab has
 * been opened, often before the records are there: it is kept here, so that they can be marked when they come.
 */
export function createDocumentMarks() {
  const isNew = new Set<Id>()
  const isReminded = new Set<Id>()
  let lastMarking = 0

  function clear() {
    isNew.clear()
    isReminded.clear()
  }

  function mark(documents: DocumentMetadata[], badges: GroupBadgeSummary | undefined, isClearing: boolean) {
    const isAllowed = Date.now() - lastMarking > SHOWN_FOR
    if (isClearing && isAllowed) clear()
    for (const { id } of badges?.documentNewList ?? []) isNew.add(id)
    for (const { id } of badges?.documentRemindedUnreadList ?? []) isReminded.add(id)
    if (isAllowed) lastMarking = Date.now()
    for (const document of documents) {
      document.wasReportedAsNew = isNew.has(document.galleryId)
      document.wasReportedAsUnreadAndReminded = isReminded.has(document.galleryId)
    }
  }

  /** Begins anew for another group. */
  function reset() {
    clear()
    lastMarking = 0
  }

  return { mark, reset }
}
