import { reactive } from 'vue'
import type { DocumentMetadata, FileCategory } from '@/document/data/DocumentMetadata'
import { MimeTypeService } from '@/document/data/MimeTypeService'
import { quoted } from '@/shell/languages/quoted'
import { t, type KeyUnder } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import { AppSystemService } from '@/tenant/AppSystemService'
import { canSignIn } from '@/user/data/smallProfile'
import { UserCacheService } from '@/user/data/UserCacheService'
import type { VisibleUser } from '@/user/data/userDirectory'
import type { DocumentDispatchMapping, DocumentDispatchMappingEntry } from '../data/Dispatch'
import { identifierIn } from '../data/identifierIn'
import { openFieldOf } from '@/user/custom-fields/openFieldOf'

/** What the sender should look at although the file finds its person. */
interface Marks {
  /** The person can't sign in, and so not open the file. */
  isOutOfReach: boolean
  /** The person has others of these files, too. */
  isOneOfSeveral: boolean
  /** Both in words. */
  note: string
}

/** A file of a batch as the table shows it. */
export interface EntryRow extends DocumentDispatchMappingEntry, Marks {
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

const word = (name: KeyUnder<'document-dispatch-delivery.note'>, count?: number) =>
  t(`document-dispatch-delivery.note.${name}`, { count })

/** The files of a batch, with what the people who get them are like now. */
export function rowsOf(
  entries: readonly DocumentDispatchMappingEntry[],
  batch: DocumentDispatchMapping,
  people: readonly VisibleUser[],
) {
  const profiles = new Map(people.map(({ userId, smallProfile }) => [userId, smallProfile]))
  const counts = new Map<Id, number>()
  for (const { userId } of entries) if (userId) counts.set(userId, (counts.get(userId) ?? 0) + 1)
  return entries.map((entry): EntryRow => {
    const profile = profiles.get(entry.userId ?? '')
    const count = counts.get(entry.userId ?? '') ?? 0
    const isOutOfReach = profile !== undefined && !canSignIn(profile)
    const isOneOfSeveral = count > 1
    const notes = [
      isOutOfReach && (profile.enabled ? word('not_registered') : t('common.label.deactivated')),
      isOneOfSeveral && word('several', count),
    ]
    return { ...rowOf(entry, batch), isOutOfReach, isOneOfSeveral, note: notes.filter(Boolean).join(', ') }
  })
}

function rowOf(entry: DocumentDispatchMappingEntry, batch: DocumentDispatchMapping): Omit<EntryRow, keyof Marks> {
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
    deliveredDate: delivered ? ZvDateFormatService.formatDateInTable(delivered) : '',
    stateFormatted: t(`common.label.status.${state.toLowerCase() as Lowercase<typeof state>}`),
    file: reactive({ type, firstLevelKey: id, galleryId: documentGalleryId, mimeType, filename: documentName }),
  }
}
