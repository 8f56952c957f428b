import { computed, reactive, ref, watch } from 'vue'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { DocumentActionSheetDownloadAndMoreService } from '@/document/list/DocumentActionSheetDownloadAndMoreService'
import type { DetailsQuestion } from '@/document/upload/askDetails'
import * as attachedFiles from '@/document/upload/attachedFiles'
import { asChosen } from '@/document/upload/BrowserUploadService'
import { DocumentActionSheetUploadService } from '@/document/upload/DocumentActionSheetUploadService'
import type { DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import type { PhotoPlace } from '@/document/upload/latePhoto'
import { pickFiles } from '@/document/upload/pickFiles'
import { Config } from '@/shell/config'
import { additions } from '@/shell/http/additions'
import type { ArticleWrapper, ChannelWrapper } from '../ChannelWrapper'
import { idInPost, isWaiting, loadDocuments } from '../data/articleDocuments'
import { mayWrite } from '../data/channelRules'
import { shownFiles } from '../post/shownFiles'
import type { PostForm } from './postForm'

const pickInBrowser = () =>
  pickFiles(
    { multipleUpload: true, cropImages: true, resizeImageOptions: { width: 1536, height: 1536 } },
    'EditChannelArticleController: Error opening the upload',
  )

interface EditedPost {
  channelWrapper: ChannelWrapper
  post: PostForm
  language(): string
  photoPlace(): PhotoPlace
  articleWrapper?: ArticleWrapper
}

/** The files of a post that the server doesn't have yet, as they are kept. */
export function waitingIn(lists: ArticleWrapper['languagesArticleDocuments']) {
  const files = Object.values(lists).flat().filter(isWaiting)
  const atRest = { uploadInProgress: undefined, uploadProgressInPercent: undefined }
  return files.length ? files.map((file) => ({ ...file, ...atRest })) : undefined
}

/**
 * The documents of a post that is edited. They are uploaded at once, and belong to the post with its next save, which doesn't
 * wait for them.
 */
export function usePostFiles({ channelWrapper, post, language, photoPlace, articleWrapper }: EditedPost) {
  const channelId = channelWrapper.channel.id
  const known = Object.entries(articleWrapper?.languagesArticleDocuments ?? {})
  const files = reactive<ArticleWrapper>({
    article: post,
    languagesArticleDocuments: Object.fromEntries(known.map(([key, documents]) => [key, [...documents]])),
  })
  const { languagesArticleDocuments: lists } = files
  for (const file of post.waitingFiles ?? [])
    for (const [key, ids] of Object.entries(post.languagesDocumentGalleryIds))
      if (ids.includes(file.keptAs!) && !lists[key]?.some(({ keptAs }) => keptAs === file.keptAs))
        lists[key] = [...(lists[key] ?? []), file]
  const loaded = loadDocuments(files, { before: articleWrapper?.article })

  const running = ref(0)
  const countUpload = (isRunning: boolean) => void (running.value += isRunning ? 1 : -1)

  /** Gives a form the ids of the files that the server has by now. */
  function takeIds({ languagesDocumentGalleryIds: idsOf }: PostForm) {
    for (const [key, documents] of Object.entries(lists))
      for (const { keptAs, galleryId } of documents) {
        const at = idsOf[key]?.indexOf(keptAs ?? '') ?? -1
        if (at >= 0 && galleryId) idsOf[key]![at] = galleryId
      }
  }
  watch(
    () => JSON.stringify(Object.values(lists).map((list) => list.map((file) => [idInPost(file), file.filename]))),
    () => {
      takeIds(post)
      post.waitingFiles = waitingIn(lists)
    },
    { flush: 'sync' },
  )

  /** What is added to an older post comes last, as in a new one. The others stay where they show. */
  function keepOrder() {
    if (post.filesInOrder || !additions.areTaken) return
    for (const [key, ids] of Object.entries(post.languagesDocumentGalleryIds)) {
      lists[key] = shownFiles(post, lists[key])
      const order = lists[key].map(idInPost)
      ids.sort((a, b) => order.indexOf(a) - order.indexOf(b))
    }
    post.filesInOrder = true
  }

  /** Takes a picked file. It stays with the language in which it was picked, whatever people go on with meanwhile. */
  async function take(picked: DocumentForUploadResult, into: string) {
    const file = attachedFiles.attach(picked)
    countUpload(true)
    await loaded // else the list that comes takes its place
    countUpload(false)
    if (!post.languages[into]) return
    keepOrder()
    ;(post.languagesDocumentGalleryIds[into] ??= []).push(file.keptAs!)
    await upload((lists[into] = [...(lists[into] ?? []), file]).at(-1)!, into, {})
  }

  async function upload(file: DocumentMetadata, into: string, question?: DetailsQuestion) {
    if (!(await attachedFiles.uploadAhead(file, { channelId }, question))) remove(file, into)
  }

  // What has waited since the post was last open goes on, and can be cancelled.
  void loaded.then(() => {
    for (const [key, documents] of Object.entries(lists))
      for (const file of documents.filter(isWaiting)) void upload(file, key)
  })

  async function add(clickEvent: Event) {
    const into = language()
    const picked = await (Config.isMobileOrTablet
      ? DocumentActionSheetUploadService.showDocumentActionSheetWithCameraDirectionBack(false, clickEvent, photoPlace())
      : pickInBrowser())
    for (const file of picked ?? []) void take(file, into)
  }

  const addDropped = (files: File[]) => asChosen(files).forEach((file) => void take(file, language()))

  watch(
    () => post.added,
    (photo) => {
      if (!photo) return
      post.added = undefined
      void take(photo, language())
    },
    { immediate: true },
  )

  function remove(file: DocumentMetadata, from: string) {
    const removed = idInPost(file)
    lists[from] = (lists[from] ?? []).filter((document) => idInPost(document) !== removed)
    const ids = post.languagesDocumentGalleryIds
    ids[from] = (ids[from] ?? []).filter((id) => id !== removed)
  }

  function showActions({ documentMetaData, event }: { documentMetaData: DocumentMetadata; event?: Event }) {
    const from = language()
    const rights = {
      isOwner: mayWrite(channelWrapper),
      isDeletable: true,
      onDelete: (document: DocumentMetadata) => remove(document, from),
    }
    DocumentActionSheetDownloadAndMoreService.showDocumentActionSheet(documentMetaData, rights, event)
  }

  return reactive({
    all: lists,
    takeIds,
    list: computed(() =>
      shownFiles(post, lists[language()]).map((file) => (file.uploadInProgress ? file : attachedFiles.shown(file))),
    ),
    isUploading: computed(() => running.value > 0),
    /** For the pictures of the texts. */
    countUpload,
    add,
    addDropped,
    showActions,
    reload: () => loadDocuments(files),
  })
}
