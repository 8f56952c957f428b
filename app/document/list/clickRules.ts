import type { DocumentMetadata } from '../data/DocumentMetadata'

/** Where an entry was clicked: on its frame, on what it tells, or on its picture or one of its buttons. */
export type ClickArea = 'frame' | 'content' | 'control'

export interface ClickSettings {
  disableClicks?: boolean
  showActionSheetForImages?: boolean
  showActionSheetForVideos?: boolean
  hideImageAndVideoPreview?: boolean
}
interface Click {
  document: DocumentMetadata
  area: ClickArea
  isBrowser: boolean
  /** The entry's video shows its player. */
  isRevealed: boolean
}

/** `pass`: whatever lies around the entry gets the click. All others end it here. */
export type ClickResult = 'pass' | 'nothing' | 'image' | 'viewer' | 'reveal' | 'open' | 'sheet'

/** Browsers act on what is inside an entry, devices on the whole of it. */
export function resultOfClick(
  { document, area, isBrowser, isRevealed }: Click,
  { disableClicks, showActionSheetForImages, showActionSheetForVideos, hideImageAndVideoPreview }: ClickSettings,
): ClickResult {
  if (disableClicks || (isBrowser && area === 'frame')) return 'pass'
  if (document.virusFound || document.loadingDocumentError) return 'nothing'
  if (!isBrowser && area === 'content') return 'pass'
  const isVideo = document.category === 'video'
  if (document.isImage && !showActionSheetForImages) return 'image'
  if (!isBrowser && isVideo && !showActionSheetForVideos) return 'nothing'
  if (isVideo && hideImageAndVideoPreview && !isRevealed) return 'reveal'
  if (isBrowser && area === 'content' && !isVideo)
    return document.isImage && !hideImageAndVideoPreview ? 'viewer' : 'open'
  return 'sheet'
}
