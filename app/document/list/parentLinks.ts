import { t } from '@/shell/languages/texts'
import type { DocumentMetadata } from '../data/DocumentMetadata'
import { subjects } from '@/shell/subjects'
import { ModalPresenterService } from '@/ui/modal/ModalPresenterService'
import { NavigationService } from '@/navigation/NavigationService'
import { openForm } from '@/navigation/openForm'
import { reportFailure } from '@/ui/modal/reportFailure'
import { nameOf } from '@/user/custom-fields/customFields'

interface ParentLink {
  /** What it is, "Event" for example. */
  label: string
  name: string
  /** Personal documents have no place to go to: all that is said of them is one text. */
  open?(): unknown
}

/** Shows the form that a document lies in. A picture in the text of a template lies in none: its template opens. */
function showFormOf({ firstLevelKey, secondLevelKey }: DocumentMetadata) {
  if (!secondLevelKey)
    return ModalPresenterService.leaveFor(() => NavigationService.navigateToFormTemplate(firstLevelKey!))
  return openForm(secondLevelKey).catch((error) =>
    reportFailure(error, 'DocumentList: Error opening a form', { tell: true }),
  )
}

/** Where a document was posted, innermost first. */
export function parentLinksOf(document: DocumentMetadata): ParentLink[] {
  const { type, groupId = '', firstLevelKey = '', secondLevelKey = '', firstLevelName, secondLevelName } = document
  const [first, second] = [nameOf(firstLevelName ?? {}), nameOf(secondLevelName ?? {})]
  const group = {
    label: t(first ? 'common.label.group' : 'common.label.chat'),
    name: first,
    open: () => ModalPresenterService.leaveFor(() => NavigationService.navigateToGroup(firstLevelKey || groupId)),
  }
  switch (type) {
    case '':
      return [group]
    case 'event': {
      const open = () => NavigationService.showEventDetailsModal(firstLevelKey, secondLevelKey)
      return [{ label: t('common.label.event'), name: second, open }, group]
    }
    case 'article':
      return [
        {
          label: t('common.label.post'),
          name: second,
          open: () => subjects.channel?.showArticle(firstLevelKey, secondLevelKey),
        },
        {
          label: t('common.label.channel'),
          name: first,
          open: () => ModalPresenterService.leaveFor(() => NavigationService.navigateToChannel(firstLevelKey)),
        },
      ]
    case 'dispatch_mapping':
      return [{ label: `${t('common.label.personal_document')} ${first} · ${second}`, name: '' }]
    case undefined:
      return []
    default:
      return [{ label: t(`common.label.${type}`), name: first, open: () => showFormOf(document) }]
  }
}

/** Shows where a document was posted. */
export const jumpToParent = (document: DocumentMetadata) => parentLinksOf(document)[0]?.open?.()

/** What the way there is called; nothing when there is none. */
export function jumpText({ type, firstLevelKey = '', secondLevelKey = '' }: DocumentMetadata) {
  if (type === undefined || type === 'dispatch_mapping') return undefined
  if (type === 'article') return t('documents.asbutton.show_post')
  const isGroup = !type || (type === 'event' && !subjects.event?.nameOf(firstLevelKey, secondLevelKey))
  return t(isGroup ? 'documents.asbutton.jump_to_group' : `documents.asbutton.show_${type}`)
}
