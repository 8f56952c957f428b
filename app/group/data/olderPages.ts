import type { Id } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'
import { MessagesDataService } from './MessagesDataService'

const LARGE_PAGE = 100

/**
 * A chat's messages before one of them, or from its end, page by page back to its beginning; each page oldest first.
 * Whole pages can hold nothing to show, as when a large group answers an event: after the first one they are large.
 */
export async function* olderPages(groupId: Id, before?: Id, firstSize = LARGE_PAGE) {
  for (let [from, size] = [before, firstSize]; ; size = LARGE_PAGE) {
    const load = from ? MessagesDataService.listOld : MessagesDataService.listNew
    const { messages } = await sameSession(load(groupId, size + 1, from))
    const page = messages.toSorted((a, b) => a.creationDate - b.creationDate).slice(-size)
    const isLast = messages.length <= size
    yield { page, isLast }
    if (isLast) return
    from = page[0]!.id
  }
}
