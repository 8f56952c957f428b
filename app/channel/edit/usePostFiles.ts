import { computed, reactive, ref, watch } from 'vue'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { DocumentActionSheetDownloadAndMoreService } from '@/document/list/DocumentActionSheetDownloadAndMoreService'
import type { DocumentUpload } from '@/document/upload/documentUpload'
import type { PhotoPlace } from '@/document/upload/latePhoto'
import { placeFor } from '@/document/upload/pickedOrder'
import { UploadDocumentService } from '@/document/upload/UploadDocumentService'
import { pickFiles } from '@/document/upload/pickFiles'
import { Config } from '@/shell/config'
import { additions } from '@/shell/http/additions'
import type { ArticleWrapper, ChannelWrapper } from '../ChannelWrapper'
import { loadDocuments } from '../data/articleDocuments'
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

/** The documents of a post that is edited. They are uploaded at once, and belong to the post with its next save. */
export function usePostFiles({ channelWrapper, post, language, photoPlace, articleWrapper }: EditedPost) {
  const channelId = channelWrapper.channel.id
  const known = Object.entries(articleWrapper?.languagesArticleDocuments ?? {})
  const files = reactive<ArticleWrapper>({
    article: post,
    languagesArticleDocuments: Object.fromEntries(known.map(([key, documents]) => [key, [...documents]])),
  })
  const loaded = loadDocuments(files, { before: articleWrapper?.article })

  const running = ref(0)
  const countUpload = (isRunning: boolean) => void (running.value += isRunning ? 1 : -1)

  const idsOf = (documents: DocumentMetadata[] = []) => documents.map(({ galleryId }) => galleryId)

  /** What is added to an older post comes last, as in a new one. The others stay where they show. */
  function keepOrder() {
    if (post.filesInOrder || !additions.areTaken) return
    const { languagesArticleDocuments: lists } = files
    for (const [key, ids] of Object.entries(post.languagesDocumentGalleryIds)) {
      lists[key] = shownFiles(post, lists[key])
      const order = idsOf(lists[key])
      ids.sort((a, b) => order.indexOf(a) - order.indexOf(b))
    }
    post.filesInOrder = true
  }

  /**
   * Takes a document that is being uploaded. It stays with the language in which it was picked, whatever people go on
   * with meanwhile.
   */
  async function take({ record, done }: DocumentUpload, into: string) {
    countUpload(true)
    await loaded // else the list that comes takes its place
    keepOrder()
    ;(files.languagesArticleDocuments[into] ??= []).push(record)
    const stored = await done.catch(() => undefined) // the user has been told
    countUpload(false)
    if (!stored || !post.languages[into]) return
    const ids = (post.languagesDocumentGalleryIds[into] ??= [])
    ids.splice(placeFor(stored.galleryId, ids, idsOf(files.languagesArticleDocuments[into])), 0, stored.galleryId)
  }

  async function add(clickEvent: Event) {
    const into = language()
    const uploads = Config.isMobileOrTablet
      ? await UploadDocumentService.showChannelActionSheet(channelId, clickEvent, photoPlace())
      : (await pickInBrowser())?.map((picked) => UploadDocumentService.addPickedChannelDocument(channelId, picked))
    for (const upload of uploads ?? []) void take(upload, into)
  }

  watch(
    () => post.added,
    (photo) => {
      if (!photo) return
      post.added = undefined
      void take(UploadDocumentService.addPickedChannelDocument(channelId, photo), language())
    },
    { immediate: true },
  )

  function remove({ galleryId }: DocumentMetadata, from: string) {
    const { languagesArticleDocuments: lists } = files
    lists[from] = lists[from]!.filter((document) => document.galleryId !== galleryId)
    const ids = post.languagesDocumentGalleryIds
    ids[from] = (ids[from] ?? []).filter((id) => id !== galleryId)
  }

  function showActions({ documentMetaData, event }: { documentMetaData: DocumentMetadata; event?: Event }) {
    const from = language()
    const rights = {
      isOwner: mayWrite(channelWrapper),
      isDeletable: true,
      uploadedBy: documentMetaData.uploadByUserId,
      onDelete: (document: DocumentMetadata) => remove(document, from),
    }
    DocumentActionSheetDownloadAndMoreService.showChannelDocumentActionSheet(channelId, documentMetaData, rights, event)
  }

  return reactive({
    all: files.languagesArticleDocuments,
    list: computed(() => shownFiles(post, files.languagesArticleDocuments[language()])),
    isUploading: computed(() => running.value > 0),
    /** For the pictures of the texts. */
    countUpload,
    add,
    showActions,
    reload: () => loadDocuments(files),
  })
}
