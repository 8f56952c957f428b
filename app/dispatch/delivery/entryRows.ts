import { reactive } from 'vue'
import type { DocumentMetadata, FileCategory } from '@/document/data/DocumentMetadata'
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
  /** The file as it is opened, which shows how that goes. */
  file: DocumentMetadata
}

export function rowOf(entry: DocumentDispatchMappingEntry): EntryRow {
  const { id, documentName, documentGalleryId = '', mimeType } = entry
  const { firstName, lastName, customFieldValue, userId, delivered, state } = entry
  const type = 'dispatch_mapping'
  return {
    ...entry,
    category: MimeTypeService.getFileCategory(documentName),
    userName:
      UserCacheService.generateUserDisplayName(firstName, lastName) ||
      (userId ? t('common.label.deleted_user_name') : ''),
    identifierValue: customFieldValue || userId || '',
    deliveredDate: delivered ? ZvDateFormatService.formatDateSortable(delivered) : '',
    stateFormatted: t(`common.label.status.${state.toLowerCase()}`),
    file: reactive({ type, firstLevelKey: id, galleryId: documentGalleryId, mimeType, filename: documentName }),
  }
}
