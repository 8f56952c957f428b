import type { Id } from '@/shell/records'
import { unsentMessages } from '../data/unsentMessages'
import { messageDrafts } from './messageDrafts'

const unsentTexts = (groupId: Id) => unsentMessages.of(groupId).filter(({ messageType }) => messageType === 'TEXT')
export const hasUnsentText = (groupId: Id) => unsentTexts(groupId).length > 0

/** Makes what was never sent in a chat a part of its draft again: no screen shows these messages once the chat is gone. */
export function returnToDraft(groupId: Id, rapid?: boolean) {
  const messages = unsentTexts(groupId)
  if (!messages.length) return
  const draft = messageDrafts.draftOf(groupId)
  draft.rapid = Boolean(rapid)
  const texts = [...messages.map(({ content }) => content), draft.messageContent]
  draft.messageContent = texts.filter(Boolean).join('<br>')
  draft.addedDocuments.unshift(...messages.flatMap(({ addedDocuments = [] }) => addedDocuments))
  messageDrafts.save()
  messages.forEach(unsentMessages.remove)
}
