/*
 * Turns document records into rows for a list, with shortened names, a formatted date, and a title
 * and icon for what the document belongs to. rowsOf builds the type table once per call, reports
 * records with gaps, and then fills one row for each record in the given order. Texts are fixed
 * when a row is built, so after a change of language the rows must be built anew from their
 * records.
 */
import {
  mdiAccountGroupOutline,
  mdiBullhornOutline,
  mdiCalendarOutline,
  mdiClipboardTextOutline,
  mdiFileOutline,
  mdiNewspaperVariantOutline,
  mdiPoll,
} from '@quasar/extras/mdi-v7'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { isAnonymous } from '@/document/list/documentTexts'
import { dayjs } from '@/shell/languages/dates'
import { t } from '@/shell/languages/texts'
import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { shortName } from '@/ui/utilities/shortened'
import { nameOf } from '@/user/custom-fields/customFields'

export interface DocumentRow {
  /**
   * The gallery id, or the position in the list if that is missing, so that rows can still be told
   * apart.
   */
  id: string
  /** The live record of the document: once it was opened its marks are gone. */
  document: DocumentMetadata
  filename: string
  uploadAt: string
  uploadAtDate: string
  /** As people say it, for lists. */
  uploadDay: string
  typeTitle: string
  typeIcon?: string
  typeName: string
  details: string
}

/** What documents belong to: its name, its sign, and what stands before the details. */
const typesOf = (): Record<string, { title: string; icon: string; prefix?: string }> => ({
  '': { title: t('common.label.group'), icon: mdiAccountGroupOutline },
  event: {
    title: `${t('common.label.group')} / ${t('common.label.event')}`,
    icon: mdiCalendarOutline,
    prefix: t('common.label.event'),
  },
  article: { title: t('common.label.channel'), icon: mdiNewspaperVariantOutline, prefix: t('common.label.post') },
  form: { title: t('common.label.form'), icon: mdiClipboardTextOutline },
  campaign: { title: t('common.label.campaign'), icon: mdiBullhornOutline },
  survey: { title: t('common.label.survey'), icon: mdiPoll },
  dispatch_mapping: { title: t('common.label.personal_document'), icon: mdiFileOutline },
})

function warnOfGaps(document: DocumentMetadata) {
  // A gap is only logged; the row is made all the same.
  for (const field of ['galleryId', 'category', 'filename'] as const)
    if (!document[field])
      zvRemoteLogger.error(`Document entry without value: ${field} - ${JSON.stringify(document, undefined, 2)}`)
}

export function rowsOf(documents: DocumentMetadata[]): DocumentRow[] {
  const types = typesOf()
  return documents.map((document, index) => {
    warnOfGaps(document)
    const { galleryId, type = '', filename = '', uploadAt = '', firstLevelName, secondLevelName } = document
    // A type that the table lacks shows its own key as the title and has no icon.
    const { title = type, icon, prefix } = types[type] ?? {}
    // The prefix is put only before details that are not empty: an event called Summer party gives
    // "Event: Summer party", while a form has no prefix.
    const details = shortName(nameOf(secondLevelName ?? {}))
    // Without an upload time this stays an empty string, which the split below can take.
    const date = uploadAt && ZvDateFormatService.formatDateInTable(uploadAt)
    return {
      id: galleryId || String(index),
      document,
      filename: shortName(filename),
      uploadAt,
      // An anonymous file has no time: the minute would tell whose it is.
      uploadAtDate: isAnonymous(document) ? date.split(' ')[0]! : date,
      uploadDay: uploadAt && dayjs(uploadAt).locale(ZvLanguageService.getLanguage()).format('ll'),
      typeTitle: title,
      typeIcon: icon,
      typeName: shortName(nameOf(firstLevelName ?? {})) || (type ? '' : t('common.label.chat')),
      details: details && (prefix ? `${prefix}: ${details}` : details),
    }
  })
}

/** The date in a form that can break before the time, which stays whole. */
export const dateLines = (date: string) => date.replace(/(?<= .*) /g, '\u00A0')

/**
 * Records without meta, which the searches fill, never count as unread.
 */
export const isUnread = ({ document }: DocumentRow) => Boolean(document.meta) && !document.currentUserRead
