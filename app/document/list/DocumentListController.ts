import { computed, onBeforeUnmount, ref, toRaw, watch } from 'vue'
import { Config } from '@/shell/config'
import type { DocumentMetadata } from '../data/DocumentMetadata'
import { ZvDocumentCacheService } from '../data/ZvDocumentCacheService'
import { FullscreenService, imageOf } from '../viewer/FullscreenService'
import type { Id } from '@/shell/records'
import { RichTextEditorService } from '../editor/RichTextEditorService'
import { ZvScreenDimensionsService } from '@/ui/screen/ZvScreenDimensionsService'
import { arrange, nameFilter, tileLimit, type Arrangement } from './arrange'
import { resultOfClick, type ClickArea, type ClickSettings } from './clickRules'

export interface DocumentListProps extends Arrangement, ClickSettings {
  eventDocuments?: DocumentMetadata[]
  showForPublicArea?: boolean
  /** The server doesn't hand the files out: videos get no player, and a click offers their actions. */
  doNotOpenFiles?: boolean
  showStatistics?: boolean
  /** How many people should open them; -1 when nobody knows. */
  totalUsersCount?: number
  showAuthorInfo?: boolean
  /** Leaves out the marks of new documents. */
  hideNews?: boolean
  /** Shows the place in which each document was posted, with links. */
  showParentInfo?: boolean
  showGroupOrChannel?: boolean
  /** Who has sent pictures without a name, and when: for screen readers. */
  origin?: string
  /** Shows only files whose names contain this text. */
  searchInput?: string
  /** Shows files as tinted cards without a frame, within a text on any colour. */
  showAsCards?: boolean
  /** Shows pictures as a row of little squares, for quotes. */
  showSmallImages?: boolean
  /** Shows three or four tiles at most; the last one tells how many more there are. */
  limitImagesAndVideos?: boolean
  /** Addresses of pictures that the viewer shows before those of the documents. */
  additionalImagesForPhotoswipe?: (string | undefined)[]
  doNotOpenGallerySwiper?: boolean
  onShowDocumentActionSheet?(clicked: { documentMetaData: DocumentMetadata; event?: Event }): unknown
  onReloadDocument?(failed: { documentMetaData: DocumentMetadata }): unknown
  /** Called by "+N" on a video: the host opens what the documents belong to. */
  onCallCaller?(): unknown
  onImageClick?(clicked: { galleryId: Id; thumbnail?: HTMLElement }): unknown
}

const FIRST_FILES = 30
const MORE_FILES = 10

const isShown = ({ fileAlreadyDeleted, uploadError }: DocumentMetadata) => !fileAlreadyDeleted && !uploadError

let lastKey = 0
const keys = new WeakMap<DocumentMetadata, Id | number>()
/** Uploads have no id yet, and keep their key when they get one. */
function keyOf(document: DocumentMetadata) {
  const record = toRaw(document)
  if (!keys.has(record)) keys.set(record, record.galleryId || ++lastKey)
  return keys.get(record)!
}

export function useDocumentListController(props: DocumentListProps) {
  const screenWidth = ref(0)
  const takeWidth = (width: number) => void (screenWidth.value = width)
  ZvScreenDimensionsService.onInitAndResize(takeWidth)
  onBeforeUnmount(() => ZvScreenDimensionsService.removeCallback(takeWidth))

  const lists = computed(() => arrange((props.eventDocuments ?? []).filter(isShown), props))
  const matching = computed(() => nameFilter(props.searchInput))

  const limitImagesTo = computed(() => tileLimit(lists.value.media, screenWidth.value))
  const displayedImagesAndVideos = computed(() => {
    const found = lists.value.media.filter(matching.value)
    return props.limitImagesAndVideos ? found.slice(0, limitImagesTo.value) : found
  })
  const surplus = computed(() =>
    props.limitImagesAndVideos ? Math.max(0, lists.value.media.length - limitImagesTo.value) : 0,
  )

  const searchResultLimit = ref(FIRST_FILES)
  /** Another list is shown from its beginning. One that has only got a file more stays where somebody reads it. */
  watch(
    () => new Set(props.eventDocuments?.map(keyOf)),
    (now, before) => {
      if (![...now].some((key) => before.has(key))) searchResultLimit.value = FIRST_FILES
    },
  )
  const foundFiles = computed(() => lists.value.files.filter(matching.value))
  const displayedDocuments = computed(() => foundFiles.value.slice(0, searchResultLimit.value))
  const hasMore = computed(() => foundFiles.value.length > searchResultLimit.value)

  /** Videos among the files whose players were asked for. */
  const revealed = ref(new Set<Id | number>())
  const isRevealed = (document: DocumentMetadata) =>
    !props.doNotOpenFiles && (!props.hideImageAndVideoPreview || revealed.value.has(keyOf(document)))

  const thumbnails = new Map<Id | number, HTMLElement>()

  async function showViewer(document: DocumentMetadata) {
    const first = (props.additionalImagesForPhotoswipe ?? []).flatMap((imageUrl) => (imageUrl ? [{ imageUrl }] : []))
    const inGrid = lists.value.media.filter(({ isImage, imageUrl }) => isImage && imageUrl)
    // A picture among the files is shown alone.
    const pictures = inGrid.includes(document) ? inGrid : [document]
    const own = pictures.map((picture) => ({ ...imageOf(picture), thumbnail: thumbnails.get(keyOf(picture)) }))
    await FullscreenService.show([...first, ...own], first.length + pictures.indexOf(document))
  }

  function clicked(document: DocumentMetadata, area: ClickArea, event: Event) {
    const click = { document, area, isBrowser: Config.IsBuildTargetBrowser, isRevealed: isRevealed(document) }
    const result = resultOfClick(click, props)
    if (result === 'pass') return
    event.stopPropagation()
    if (result === 'nothing' || document.uploadInProgress) return
    RichTextEditorService.areaOutsideEditorClicked(event)
    // Only this device has it so far.
    if (document.galleryId === document.keptAs) return void (document.isImage && showViewer(document))
    if (result === 'image') {
      props.onImageClick?.({ galleryId: document.galleryId, thumbnail: thumbnails.get(keyOf(document)) })
      if (!props.doNotOpenGallerySwiper) void showViewer(document)
    } else if (result === 'viewer') void showViewer(document)
    else if (result === 'reveal') revealed.value.add(keyOf(document))
    else if (result === 'open' && !props.doNotOpenFiles)
      void ZvDocumentCacheService.openFileInBrowser(document, props.showForPublicArea)
    else props.onShowDocumentActionSheet?.({ documentMetaData: document, event })
  }

  return {
    displayedImagesAndVideos,
    displayedDocuments,
    surplus,
    hasMore,
    showMore: () => void (searchResultLimit.value += MORE_FILES),
    showAll: () => void (searchResultLimit.value = Math.max(searchResultLimit.value, foundFiles.value.length)),
    isRevealed,
    keyOf,
    clicked,
    setThumbnail(document: DocumentMetadata, element: HTMLElement | null) {
      if (element) thumbnails.set(keyOf(document), element)
      else thumbnails.delete(keyOf(document))
    },
  }
}
