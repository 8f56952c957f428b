import { ZvFileCacheService } from '../documents/ZvFileCacheService'
import { ZvFileSystemService } from '../documents/ZvFileSystemService'
import { ImageInMemoryCacheService } from '../image/ImageInMemoryCacheService'

export interface FullscreenImage {
  imageUrl: string
  /** Shown while the large one loads. */
  smallImageUrl?: string
  width?: number
  height?: number
  /** The element on the page from which the picture grows. */
  thumbnail?: HTMLElement
}
export interface Slide {
  /** For saving and sharing. */
  absoluteUrl: string
  src: string
  msrc?: string
  w: number
  h: number
  thumbnail?: HTMLElement
}

/** For pictures that can't be measured. */
const UNKNOWN_SIZE = 300

/** What is in memory needn't be loaded again. */
async function sourceOf(imageUrl: string) {
  const cached = ImageInMemoryCacheService.isInMemoryCache(imageUrl)
    ? await ImageInMemoryCacheService.cacheInMemory(imageUrl).catch(() => undefined)
    : undefined
  return cached ?? ZvFileCacheService.completeUrl(imageUrl)
}

async function toSlide({ imageUrl, smallImageUrl, width, height, thumbnail }: FullscreenImage): Promise<Slide> {
  const src = await sourceOf(imageUrl)
  const size =
    width && height ? { width, height } : await ZvFileSystemService.getImageDimension(src).catch(() => undefined)
  return {
    absoluteUrl: ZvFileCacheService.completeAbsoluteUrl(imageUrl),
    src,
    msrc: smallImageUrl && (await sourceOf(smallImageUrl)),
    w: size?.width ?? UNKNOWN_SIZE,
    h: size?.height ?? UNKNOWN_SIZE,
    thumbnail,
  }
}

/** Makes pictures ready for `ZvPhotoSwipeService`. */
export const FullscreenService = {
  showFullscreenImage: (images: FullscreenImage[]) => Promise.all(images.map(toSlide)),
}
