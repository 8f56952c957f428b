import type { DocumentMetadata } from '../data/DocumentMetadata'

/** Where an entry was clicked: on its frame, on what it tells, or on its picture or one of its buttons. */
export type ClickArea = 'frame' | 'content' | 'control'

export interface ClickSettings {
  disableClicks?: boolean
  showActionSheetForImages?: boolean
  showActionSheetForVideos?: boolean
}
interface Click {
  document: DocumentMetadata
  area: ClickArea
  isBrowser: boolean
}

/** `pass`: whatever lies around the entry gets the click. All others end it here. */
export type ClickResult = 'pass' | 'nothing' | 'image' | 'viewer' | 'open' | 'sheet'

/** Browsers act on what is inside an entry, devices on the whole of it. */
export function resultOfClick(
  { document, area, isBrowser }: Click,
  { disableClicks, showActionSheetForImages, showActionSheetForVideos }: ClickSettings,
): ClickResult {
  if (disableClicks || (isBrowser && area === 'frame')) return 'pass'
  if (document.virusFound || document.loadingDocumentError) return 'nothing'
  if (!isBrowser && area === 'content') return 'pass'
  const isVideo = document.category === 'video'
  if (document.isImage && !showActionSheetForImages) return 'image'
  if (!isBrowser && isVideo && !showActionSheetForVideos) return 'nothing'
  if (isBrowser && area === 'content' && !isVideo) return document.isImage ? 'viewer' : 'open'
  return 'sheet'
}
