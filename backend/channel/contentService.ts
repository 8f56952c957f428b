import { Hono } from 'hono'
import { documentsOf, metadataOf, waitsFor } from '../document/documents'
import type { StoredFile } from '../document/files'
import { signedIn, type Call, type CallEnv } from '../frame/call'

export const contentService = new Hono<CallEnv>()

/** Newest first. What concerns the reading stands in a record of its own here. */
function answerDocuments(call: Call, isWanted: (file: StoredFile, userId: string) => boolean) {
  const { tenant, me } = signedIn(call)
  const files = documentsOf(tenant, me)
    .filter((file) => isWanted(file, me.id))
    .sort((a, b) => b.uploadAt.localeCompare(a.uploadAt))
  const records = files.map((file) => {
    const { important, currentUserRead, active, dueDate, ...record } = metadataOf(tenant, me, file)
    return { ...record, meta: { important, currentUserRead, active, dueDate } }
  })
  return call.json(records)
}

contentService.get('/search/document', (call) => answerDocuments(call, () => true))
contentService.get('/search/document/important/unread', (call) => answerDocuments(call, waitsFor))
