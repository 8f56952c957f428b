import { ZvFileCacheService } from '../data/ZvFileCacheService'
import { ZvFileSystemService } from '../data/ZvFileSystemService'
import { ImageInMemoryCacheService } from '@/ui/image/ImageInMemoryCacheService'
import { reportFailure } from '@/ui/modal/reportFailure'
import { router } from '@/shell/router'
import type { Id, Iso } from '@/shell/records'
import type { DocumentMetadata } from '../data/DocumentMetadata'

export interface FullscreenImage {
  imageUrl: string
  /** The small picture, shown while the large one loads. */
  smallImageUrl?: string
  width?: number
  height?: number
  filename?: string
  comment?: string
  /** The element on the page from which the picture grows. */
  thumbnail?: HTMLElement
}
interface Addresses {
  /** For saving and sharing. */
  absoluteUrl: string
  src: string
}
export interface Slide extends Partial<Addresses> {
  /** Gives the addresses when the user gets near: long lists leave them open until then. */
  load?(): Promise<Addresses>
  msrc?: string
  w: number
  h: number
  /** The name for saving. Pictures of chats have none. */
  filename?: string
  /** Its caption. */
  comment?: string
  /** The element on the page. Screens that draw only what is in sight are asked when it is needed. */
  thumbnail?: HTMLElement | (() => HTMLElement | null | undefined)
  /** Who has posted it, and when. */
  userId?: Id
  uploadDate?: Iso
}

/** The side of pictures that can't be measured. */
const UNKNOWN_SIZE = 300

/** The address of a picture. One that is in memory needn't be loaded again. */
export async function sourceOf(imageUrl: string) {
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

/** A document that is a picture. */
export const imageOf = (document: DocumentMetadata): FullscreenImage => ({
  imageUrl: (document.imageUrlLarge ?? document.imageUrl)!,
  smallImageUrl: document.imageUrl,
  width: document.width,
  height: document.height,
  filename: document.filename,
  comment: document.comment,
})

let isLoading = false

const address = () => router.currentRoute.value.fullPath

/** `from`: whoever has gone elsewhere since doesn't want them any more. */
async function showSlides(slides: Slide[], index: number, from = address()) {
  if (isLoading || !slides.length) return
  isLoading = true
  try {
    const { openViewer } = await import('./photoViewer')
    if (address() === from) openViewer(slides, index)
  } catch (error) {
    reportFailure(error, 'FullscreenService: Error opening the viewer', { tell: true })
  } finally {
    isLoading = false
  }
}

/** Shows pictures over the whole page, beginning with one of them. There is one viewer at most, which loads when it is first needed. */
export const FullscreenService = {
  async show(images: FullscreenImage[], index = 0) {
    const from = address()
    await showSlides(await Promise.all(images.map(toSlide)), index, from)
  },
  /** The same for long lists, whose pictures are found when their viewer gets near. */
  showSlides,
}
