import { dayjs } from '@/shell/languages/dates'
import { counted } from '@/shell/languages/counted'
import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { DocumentMetadata } from '../data/DocumentMetadata'
import type { Iso } from '@/shell/records'
import { ageText } from '@/ui/utilities/ageText'

const KB = 1024
const RELATIVE_HOURS = 8

export function sizeText(bytes = 0) {
  const language = ZvLanguageService.getLanguage()
  if (bytes < KB * KB) return `${Math.max(bytes ? 1 : 0, Math.round(bytes / KB)).toLocaleString(language)} KB`
  const digits = { minimumFractionDigits: 1, maximumFractionDigits: 1 }
  return `${(bytes / KB / KB).toLocaleString(language, digits)} MB`
}

/** From here on the server works on the file. */
export const UPLOADED = 99

/** How far a file has come on its way to the server. */
export const progressText = (percent = 0) =>
  percent < UPLOADED ? t('messages.hintlabel.uploading', { percent }) : t('common.label.process')

/** How far several have come together. */
export function percentOfAll(files: DocumentMetadata[] = []) {
  const percents = files.map(({ galleryId, uploadProgressInPercent = 0 }) =>
    galleryId ? 100 : uploadProgressInPercent,
  )
  return Math.trunc(percents.reduce((sum, percent) => sum + percent, 0) / (files.length || 1))
}

/** The same as a text; nothing when none is on its way. */
export const progressOfAll = (files: DocumentMetadata[] = []) =>
  files.some(({ uploadInProgress }) => uploadInProgress) ? progressText(percentOfAll(files)) : undefined

/** "2 hours ago", later the day and time. */
export const uploadTimeText = (date: Iso, now?: number, hours = RELATIVE_HOURS) =>
  ageText(date, now, { hours, format: 'llll' })

/** Whether the uploader stays unnamed: nobody gets more than the day of the upload then. */
export const isAnonymous = ({ uploadBy }: Pick<DocumentMetadata, 'uploadBy'>) => uploadBy === 'unknown'
export const uploadDayText = (date: Iso) => dayjs(date).locale(ZvLanguageService.getLanguage()).format('ddd, ll')

/** "Opened by 3/12", or "3 people" where nobody knows of how many. */
export function readsText({ reads = [] }: DocumentMetadata, totalUsersCount = -1) {
  const { length } = reads
  if (totalUsersCount === -1) return counted('documents.label.opened_by', length)
  return t('documents.label.opened_by', { count: `${length}/${totalUsersCount}` })
}
