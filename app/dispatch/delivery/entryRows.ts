import { reactive } from 'vue'
import type { DocumentMetadata, FileCategory } from '@/document/data/DocumentMetadata'
import { MimeTypeService } from '@/document/data/MimeTypeService'
import { quoted } from '@/shell/languages/quoted'
import { t, type KeyUnder } from '@/shell/languages/texts'
import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import { AppSystemService } from '@/tenant/AppSystemService'
import { UserCacheService } from '@/user/data/UserCacheService'
import type { DocumentDispatchMapping, DocumentDispatchMappingEntry } from '../data/Dispatch'
import { identifierIn } from '../data/identifierIn'
import { openFieldOf } from '@/user/custom-fields/openFieldOf'

/** A file of a batch as the table shows it. */
export interface EntryRow extends DocumentDispatchMappingEntry {
  category: FileCategory
  /** The person, or why the file is for nobody. */
  userName: string
  identifierValue: string
  deliveredDate: string
  stateFormatted: string
  /** The file as it is opened, which shows how that goes. */
  file: DocumentMetadata
}

const reason = (name: KeyUnder<'document-dispatch-delivery.reason'>, values?: object) =>
  t(`document-dispatch-delivery.reason.${name}`, { ...values })

/** Why a file is for nobody, as far as its name and the server tell. */
function reasonOf(
  { documentName, documentGalleryId, matchCount }: DocumentDispatchMappingEntry,
  { documentMarker, customFieldId, customFieldNames }: DocumentDispatchMapping,
) {
  const isField = (field: { customFieldId: number }) => field.customFieldId === Number(customFieldId)
  const hasField = !customFieldId || customFieldNames || AppSystemService.getUserProfileCustomFields().some(isField)
  const identifier = identifierIn(documentName, documentMarker || '')
  if (!documentGalleryId) return reason('no_file')
  if (!identifier) return reason('no_identifier', { marker: quoted(documentMarker) })
  if (!hasField) return reason('no_field')
  if (openFieldOf({ customFieldId })) return reason('open_field')
  if (matchCount) return reason('several', { value: quoted(identifier), count: matchCount })
  return reason(matchCount === 0 ? 'nobody' : 'unknown', { value: quoted(identifier) })
}

export function rowOf(entry: DocumentDispatchMappingEntry, batch: DocumentDispatchMapping): EntryRow {
  const { id, documentName, documentGalleryId = '', mimeType } = entry
  const { firstName, lastName, customFieldValue, userId, delivered, state } = entry
  const type = 'dispatch_mapping'
  const nobody = state === 'ERROR' ? reasonOf(entry, batch) : ''
  return {
    ...entry,
    category: MimeTypeService.getFileCategory(documentName),
    userName:
      UserCacheService.generateUserDisplayName(firstName, lastName) ||
      (userId ? t('common.label.deleted_user_name') : nobody),
    identifierValue: customFieldValue || userId || '',
    deliveredDate: delivered ? ZvDateFormatService.formatDateSortable(delivered) : '',
    stateFormatted: t(`common.label.status.${state.toLowerCase() as Lowercase<typeof state>}`),
    file: reactive({ type, firstLevelKey: id, galleryId: documentGalleryId, mimeType, filename: documentName }),
  }
}
