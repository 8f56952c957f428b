import { reactive, ref, watch, type Ref } from 'vue'
import type { DocumentMetadata, FormDocumentRef } from '@/document/data/DocumentMetadata'
import { ZvDocumentCacheService } from '@/document/data/ZvDocumentCacheService'
import { DocumentActionSheetDownloadAndMoreService } from '@/document/list/DocumentActionSheetDownloadAndMoreService'
import { fileOf, isUnprepared } from '@/document/upload/DocumentForUploadResult'
import { placeFor } from '@/document/upload/pickedOrder'
import { UploadDocumentService } from '@/document/upload/UploadDocumentService'
import { pickFiles } from '@/document/upload/pickFiles'
import { Config } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { useBusy } from '@/ui/blocks/useBusy'
import { showActions as offerActions } from '@/ui/modal/showActions'
import type { FormItem } from '../data/Form'

interface AnswerFiles {
  item: FormItem
  reference: FormDocumentRef
  readonly?: boolean
  publicArea?: boolean
  /** True when the first upload starts, false when the last one has ended; also when the question has left the screen. */
  onFileUpload?(uploadInProgress: boolean, isLost?: boolean): unknown
}

const CHOICE = { multipleUpload: true, cropImages: true }

/**
 * Who comes back to an unsent form finds the files with its questions: the server doesn't know those that are on their way,
 * and tells visitors of none.
 */
const lists = new WeakMap<FormItem, Ref<DocumentMetadata[]>>()
export function listOf(item: FormItem) {
  const list = lists.get(item) ?? ref<DocumentMetadata[]>([])
  lists.set(item, list)
  return list
}

/** Takes the files of answers along to a new version of their form. */
export function takeFilesAlong(from: FormItem[], to: FormItem[]) {
  for (const item of to) {
    const list = lists.get(from.find(({ id }) => id === item.id) ?? item)
    if (list) lists.set(item, list)
  }
}

export const hasFileOnItsWay = (item: FormItem) =>
  Boolean(lists.get(item)?.value.some(({ uploadInProgress }) => uploadInProgress))

/** The files of answers that the server has, for a copy of their form. */
export const filesOf = (items: FormItem[]) =>
  items.map((item) => lists.get(item)?.value.filter(({ uploadInProgress }) => !uploadInProgress) ?? [])
export const putFilesBack = (items: FormItem[], files: DocumentMetadata[][]) =>
  items.forEach((item, index) => lists.set(item, ref(files[index]!)))

/** The files of a question. They are uploaded at once, and belong to the answer with the form's next save. */
export function useFilesAnswerController(options: AnswerFiles) {
  const { item, reference } = options
  const onlyImages = item.type === 'UPLOAD_IMAGE'
  const list = listOf(item)
  const isLoading = ref(false)
  const { busy } = useBusy()
  let uploads = 0
  let isLost = false

  const galleryIds = () => (item.values ?? []).filter((id): id is Id => typeof id === 'string')
  const shownIds = () => list.value.map(({ galleryId }) => galleryId)
  const remove = ({ galleryId }: DocumentMetadata) => {
    item.values = galleryIds().filter((id) => id !== galleryId)
  }

  async function load(galleryId: Id) {
    if (!UserService.signedIn()) return // visitors only know what they have uploaded themselves
    const found = await ZvDocumentCacheService.findMetadata({ ...reference, type: 'form', galleryId })
    const ids = shownIds()
    const isShown = ids.includes(galleryId)
    const place = isShown ? ids.indexOf(galleryId) : placeFor(galleryId, ids, galleryIds())
    list.value.splice(place, isShown ? 1 : 0, found)
  }

  /** Shows what belongs to the answer, and what is on its way there. */
  async function follow(ids: Id[]) {
    list.value = list.value.filter(({ galleryId, uploadInProgress }) => uploadInProgress || ids.includes(galleryId))
    const unknown = ids.filter((id) => !list.value.some(({ galleryId }) => galleryId === id))
    if (!unknown.length) return
    isLoading.value = true
    await Promise.all(unknown.map(load))
    isLoading.value = false
  }
  watch(galleryIds, (ids) => void follow(ids), { immediate: true })

  async function startUploads(event: Event) {
    if (Config.isMobileOrTablet) return UploadDocumentService.showFormActionSheet(reference, onlyImages, event)
    const picked = (await pickFiles({ ...CHOICE, onlyImages }, 'FormFieldController: Error opening the upload')) ?? []
    const send = UploadDocumentService.addFormDocumentOnBrowser
    return picked.map((each) => send(reference, fileOf(each), isUnprepared(each)))
  }

  async function add(event: Event) {
    for (const { record, done } of (await startUploads(event)) ?? []) {
      list.value.push(record)
      if (!uploads++) options.onFileUpload?.(true)
      void done
        .catch(() => void (isLost = true)) // the user has been told
        .then((stored) => {
          if (stored) {
            const ids = galleryIds()
            item.values = ids.toSpliced(placeFor(stored.galleryId, ids, shownIds()), 0, stored.galleryId)
          }
          if (--uploads) return
          options.onFileUpload?.(false, isLost)
          isLost = false
        })
    }
  }

  function showActions({ documentMetaData, event }: { documentMetaData: DocumentMetadata; event?: Event }) {
    if (options.publicArea) {
      const text = t('messages.asbutton.delete_document')
      return void offerActions(undefined, [{ text, isNegative: true, run: () => remove(documentMetaData) }], event)
    }
    const rights = { isDeletable: !options.readonly, onDelete: remove }
    DocumentActionSheetDownloadAndMoreService.showDocumentActionSheet(documentMetaData, rights, event)
  }

  return reactive({
    list,
    isLoading,
    add: (event: Event) => busy(() => add(event)),
    showActions,
    reload: () => Promise.all(galleryIds().map(load)),
  })
}
