import type { FileCategory } from '@/document/data/DocumentMetadata'
import { MimeTypeService } from '@/document/data/MimeTypeService'
import { t } from '@/shell/languages/texts'
import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import { UserCacheService } from '@/user/data/UserCacheService'
import type { DocumentDispatchMappingEntry } from '../data/Dispatch'

/** A file of a batch as the table shows it. */
export interface EntryRow extends DocumentDispatchMappingEntry {
  category: FileCategory
  userName: string
  identifierValue: string
  deliveredDate: string
  stateFormatted: string
}

export function rowOf(entry: DocumentDispatchMappingEntry): EntryRow {
  const { documentName, firstName, lastName, customFieldValue, userId, delivered, state } = entry
  return {
    ...entry,
    category: MimeTypeService.getFileCategory(documentName),
    userName:
      UserCacheService.generateUserDisplayName(firstName, lastName) ||
      (userId ? t('common.label.deleted_user_name') : ''),
    identifierValue: customFieldValue || userId || '',
    deliveredDate: delivered ? ZvDateFormatService.formatDateSortable(delivered) : '',
    stateFormatted: t(`common.label.status.${state.toLowerCase()}`),
  }
}
