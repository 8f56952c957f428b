import * as messageDrafts from '@/chat/composer/messageDrafts'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { createWaitingItems, type Waiting } from '@/shell/outbox/waitingItems'
import type { Id } from '@/shell/records'
import { UNSENT_COMMENTS } from '@/shell/storage/keys'
import { flushTyped } from '@/ui/blocks/useDelayedModel'

export interface UnsentComment extends Waiting {
  channelId: Id
  articleId: Id
  text: string
  files: DocumentMetadata[]
}

/** What the user has said about posts and the server doesn't have yet. */
export const unsentComments = createWaitingItems<UnsentComment>({
  key: UNSENT_COMMENTS,
  isWhole: ({ articleId, files }) => articleId && Array.isArray(files),
  placeOf: ({ articleId }) => articleId,
})

/** Whether somebody has written under a post what the server doesn't have: it stays in sight, so that it can be copied. */
export function isCommentWritten(articleId: Id) {
  flushTyped() // they can be typing at this moment
  return messageDrafts.isWritten(articleId) || unsentComments.of(articleId).length > 0
}
