import { t } from '@/shell/languages/texts'
import type { DocumentMetadata } from '../data/DocumentMetadata'
import { subjects } from '@/shell/subjects'
import { ModalPresenterService } from '@/ui/modal/ModalPresenterService'
import { NavigationService } from '@/navigation/NavigationService'
import { openForm } from '@/navigation/openForm'
import { nameIn } from './documentTexts'
import { reportFailure } from '@/ui/modal/reportFailure'

export interface ParentLink {
  /** What it is, "Event" for example. */
  label: string
  name: string
  /** Personal documents have no place to go to. */
  open?(): unknown
}

/** Opens the group that a document lies in. */
export const showGroup = (groupId: string) =>
  ModalPresenterService.leaveFor(() => NavigationService.navigateToGroup(groupId))
/** Shows the form that a document lies in. A picture in the text of a template lies in none: its template opens. */
export function showFormOf({ firstLevelKey, secondLevelKey }: DocumentMetadata) {
  if (!secondLevelKey)
    return ModalPresenterService.leaveFor(() => NavigationService.navigateToFormTemplate(firstLevelKey!))
  return openForm(secondLevelKey).catch((error) =>
    reportFailure(error, 'DocumentList: Error opening a form', { tell: true }),
  )
}

/** Where a document was posted, innermost first. */
export function parentLinksOf(document: DocumentMetadata): ParentLink[] {
  const { type, firstLevelKey = '', secondLevelKey = '', firstLevelName, secondLevelName } = document
  const [first, second] = [nameIn(firstLevelName), nameIn(secondLevelName)]
  const group = {
    label: t(first ? 'common.label.group' : 'common.label.chat'),
    name: first,
    open: () => showGroup(firstLevelKey),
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
      return [{ label: t('common.label.personal_document'), name: `${first} · ${second}` }]
    case undefined:
      return []
    default:
      return [{ label: t(`common.label.${type}`), name: first, open: () => showFormOf(document) }]
  }
}
