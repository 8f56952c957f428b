/** Stored texts hold a mark in place of each uploaded picture. */
export interface ImageMark {
  /** Where the mark stands in the text. */
  start: number
  end: number
  url: string
  galleryId: string
  /** The channel or form template that owns the picture. */
  entityId: string
  className?: string
  style?: string
}

/** Filled in at the start by the services that know the marks and load pictures with the sign-in. */
export const embeddedImages = {
  findMarks: (_text: string, _embeddedType: string, _isPublicArea: boolean): ImageMark[] => [],
  /** The returned function ends it. */
  load(image: HTMLImageElement, url: string): () => void {
    image.src = url
    return () => undefined
  },
}
