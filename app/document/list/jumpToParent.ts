/*
 * Leads from a document to the place where it was posted, and names that way for a button. Both
 * functions decide by the document's type, and both give `undefined` for a document without a type
 * or of type "dispatch_mapping", so there is neither a text nor a jump.
 */
import type { DocumentMetadata } from '../data/DocumentMetadata'
import { NavigationService } from '@/navigation/NavigationService'
import { t } from '@/shell/languages/texts'
import { subjects } from '@/shell/subjects'
import { showFormOf, showGroup } from './parentLinks'

/** Shows where a document was posted. */
export function jumpToParent(document: DocumentMetadata): unknown {
  const { type, firstLevelKey = '', secondLevelKey = '' } = document
  switch (type) {
    case '':
      // The default above turns a missing key into an empty string, so `||` falls back to the
      // document's own group in both cases.
      return showGroup(firstLevelKey || document.groupId!)
    case 'event':
      return NavigationService.showEventDetailsModal(firstLevelKey, secondLevelKey)
    case 'article':
      return subjects.channel?.showArticle(firstLevelKey, secondLevelKey)
    case 'form':
    case 'campaign':
    case 'survey':
      return showFormOf(document)
    default:
      return undefined
  }
}

/** What the way there is called; nothing when there is none. */
export function jumpText({ type, firstLevelKey = '', secondLevelKey = '' }: DocumentMetadata) {
  if (type === undefined || type === 'dispatch_mapping') return undefined
  if (type === 'article') return t('documents.asbutton.show_post')
  const isGroup = !type || (type === 'event' && !subjects.event?.nameOf(firstLevelKey, secondLevelKey))
  return t(isGroup ? 'documents.asbutton.jump_to_group' : `documents.asbutton.show_${type}`)
}
