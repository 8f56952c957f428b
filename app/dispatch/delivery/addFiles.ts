import { h, reactive } from 'vue'
import type { DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import { UploadDocumentService } from '@/document/upload/UploadDocumentService'
import { unlessDone } from '@/shell/http/unlessDone'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { watchSession } from '@/shell/session/sameSession'
import { paragraphs, type PopupText } from '@/ui/modal/markupText'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { DocumentDispatchMapping, DocumentDispatchMappingEntry } from '../data/Dispatch'
import { DocumentDispatchCacheService } from '../data/DocumentDispatchCacheService'

/** How far the uploads into each batch are. */
const uploads = reactive(new Map<Id, { done: number; all: number }>())
/** The upload that runs into a batch, also for a sender who hasn't waited for it: the same files mustn't be added again. */
export const uploadInto = (batchId: Id) => uploads.get(batchId)

type Choice = 'REPLACE' | 'KEEP_BOTH' | 'SKIP' | 'CANCEL'
/** So many names of files that failed are told; the last one stands behind them. */
const TOLD = 20

function askAboutKnown(known: DocumentDispatchMappingEntry[]) {
  const name = 'document-dispatch-delivery.notification.body'
  const lines = [t(`${name}.file_with_same_name_already_exists`)]
  const isAtPeople = known.some(({ state }) => state === 'DELIVERED')
  if (isAtPeople) lines.push(t(`${name}.delivered_file_with_same_name`))
  return ZvPopupService.show<Choice>(
    t('document-dispatch-delivery.notification.title.file_with_same_name_already_exists'),
    paragraphs(...lines),
    {
      buttons: [
        { text: t('common.button.replace'), isMain: !isAtPeople, onTap: () => 'REPLACE' },
        { text: t('common.button.add_additionally'), onTap: () => 'KEEP_BOTH' },
        { text: t('common.button.skip'), isMain: isAtPeople, onTap: () => 'SKIP' },
        { text: t('common.button.cancel'), onTap: () => 'CANCEL' },
      ],
      dismissed: { answer: undefined },
    },
  )
}

export const namesToTell = (names: string[]) =>
  names.length > TOLD ? [...names.slice(0, TOLD), '...', names.at(-1)!] : names

/** A sentence with the names of files below it. */
export function aboveNames(text: string, names: string[]): PopupText {
  const lines = [text, '', ...namesToTell(names)]
  return () => h('div', { style: { whiteSpace: 'pre-line', overflowWrap: 'anywhere' } }, lines.join('\n'))
}

function tellFailed(names: string[]) {
  const name = 'document-dispatch-delivery.notification'
  void ZvPopupService.alert(
    t(`${name}.title.files_with_error`, { count: names.length }),
    aboveNames(t(`${name}.body.files_with_error`), names),
  )
}

/**
 * Uploads files into a batch and tells how far it is. A file that takes the place of another removes that one only once it
 * is stored itself. Tells whether anything was done.
 */
export async function addFiles(
  batch: DocumentDispatchMapping,
  entries: readonly DocumentDispatchMappingEntry[],
  picked: DocumentForUploadResult[],
) {
  const knownOf = ({ fileInfo }: DocumentForUploadResult) =>
    entries.find(({ documentName }) => documentName === fileInfo.filename)
  const known = picked.flatMap((file) => knownOf(file) ?? [])
  const choice = known.length ? ((await askAboutKnown(known)) ?? 'CANCEL') : 'KEEP_BOTH'
  if (choice === 'CANCEL') return false

  const failed: string[] = []
  /** What can't be the document of a lost answer. */
  const others = new Set(entries.map(({ documentGalleryId }) => documentGalleryId))

  async function isStored({ fileInfo }: DocumentForUploadResult) {
    const stored = await DocumentDispatchCacheService.loadDocumentDispatchMappingEntries(batch.id)
    const made = stored.find(
      (entry) => entry.documentName === fileInfo.filename && !others.has(entry.documentGalleryId),
    )
    if (made) others.add(made.documentGalleryId)
    return Boolean(made)
  }
  async function upload(file: DocumentForUploadResult) {
    const { done } = UploadDocumentService.addPickedDispatchMappingDocument(batch.id, file)
    const noted = done.then((document) => others.add(document?.galleryId))
    await unlessDone(noted, () => isStored(file))
  }

  async function add(file: DocumentForUploadResult) {
    const known = knownOf(file)
    if (known && choice === 'SKIP') return
    await upload(file)
    if (known && choice === 'REPLACE')
      await DocumentDispatchCacheService.deleteDocumentDispatchMappingEntry(batch, known).catch(() => undefined) // told there
  }
  const hasLeft = watchSession()
  const progress = reactive({ done: 0, all: picked.length })
  uploads.set(batch.id, progress)
  const addAll = () =>
    Promise.all(
      picked.map(async (file) => {
        await add(file).catch(() => failed.push(file.fileInfo.filename))
        progress.done++
      }),
    )
  await withSpinner(addAll, () => t('common.label.progress_of', progress))
  uploads.delete(batch.id)
  if (hasLeft()) return false
  if (failed.length) tellFailed(failed)
  else NotificationFactory.success()
  return true
}
