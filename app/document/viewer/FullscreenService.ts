import { ZvFileCacheService } from '../data/ZvFileCacheService'
import { ZvFileSystemService } from '../data/ZvFileSystemService'
import { ImageInMemoryCacheService } from '@/ui/image/ImageInMemoryCacheService'
import type { Id, Iso } from '@/shell/records'

export interface FullscreenImage {
  imageUrl: string
  /** Shown while the large one loads. */
  smallImageUrl?: string
  width?: number
  height?: number
  filename?: string
  /** The element on the page from which the picture grows. */
  thumbnail?: HTMLElement
}
interface Addresses {
  /** For saving and sharing. */
  absoluteUrl: string
  src: string
}
export interface Slide extends Partial<Addresses> {
  /** Long lists leave their addresses open until the user gets near. */
  load?(): Promise<Addresses>
  msrc?: string
  w: number
  h: number
  /** Pictures of chats have none. */
  filename?: string
  /** Screens that draw only what is in sight are asked when it is needed. */
  thumbnail?: HTMLElement | (() => HTMLElement | null | undefined)
  /** Who has posted it, and when. */
  userId?: Id
  uploadDate?: Iso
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

async function toSlide({ imageUrl, smallImageUrl, width, height, ...others }: FullscreenImage): Promise<Slide> {
  const src = await sourceOf(imageUrl)
  const size =
    width && height ? { width, height } : await ZvFileSystemService.getImageDimension(src).catch(() => undefined)
  return {
    absoluteUrl: ZvFileCacheService.completeAbsoluteUrl(imageUrl),
    src,
    msrc: smallImageUrl && (await sourceOf(smallImageUrl)),
    w: size?.width ?? UNKNOWN_SIZE,
    h: size?.height ?? UNKNOWN_SIZE,
    ...others,
  }
}

/** Makes pictures ready for `ZvPhotoSwipeService`. */
export const FullscreenService = {
  showFullscreenImage: (images: FullscreenImage[]) => Promise.all(images.map(toSlide)),
}
