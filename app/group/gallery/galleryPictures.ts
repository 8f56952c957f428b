/*
 * Supplies picture addresses to the grid and opens the full-screen viewer on the gallery of the
 * open group. Outside the native shell the grid gets the preview address directly; inside it, the
 * address goes through the file cache. For the viewer, the cached list becomes slides in the same
 * order, and each slide fetches its address only when its `load` is called.
 */
import { ZvFileCacheService } from '@/document/data/ZvFileCacheService'
import { ImageUrlService } from '@/tenant/ImageUrlService'
import { FullscreenService, sourceOf, type Slide } from '@/document/viewer/FullscreenService'
import type { Id } from '@/shell/records'
import { Config, zvHelper } from '@/shell/config'
import { GalleryCacheService } from './GalleryCacheService'
import type { GalleryItem } from './GalleryItem'

type Thumbnail = (galleryId: Id) => HTMLElement | null | undefined

/** What an image element shows in the grid. Devices keep a copy, phones a small one. */
export async function thumbnailOf(groupId: Id, galleryId: Id) {
  if (!zvHelper.isNativeShellPresent()) return ImageUrlService.galleryMediumPreview(groupId, galleryId)
  const { DEVICE_SMALL, DEVICE_XSMALL } = Config.Devices
  const isSmall = ([DEVICE_SMALL, DEVICE_XSMALL] as string[]).includes(Config.CurrentDevice)
  const url = ImageUrlService[isSmall ? 'gallerySmallPreview' : 'galleryMediumPreview'](groupId, galleryId)
  return ZvFileCacheService.completeUrl(await ZvFileCacheService.getPicture(url))
}

const slideOf = (groupId: Id, item: GalleryItem, thumbnail: Thumbnail): Slide => ({
  w: item.w,
  h: item.h,
  userId: item.uploadByUserId,
  uploadDate: item.uploadDate,
  // Looked up when asked for: the grid draws only lines near the view, so there may be no element.
  thumbnail: () => thumbnail(item.galleryId),
  async load() {
    const address = await ZvFileCacheService.getGalleryPreviewUrl(groupId, item.galleryId, true)
    return { src: await sourceOf(address), absoluteUrl: ZvFileCacheService.completeAbsoluteUrl(address) }
  },
})

/** Opens the viewer on a picture of the open group, among all others. False when the gallery doesn't hold it. */
export async function openGallerySwiper(galleryId: Id, thumbnail: Thumbnail) {
  const groupId = GalleryCacheService.getGroupId()
  const items = GalleryCacheService.getImagesForActiveGroup() ?? []
  // A position in the very list that is mapped to slides below, so it fits them; -1 means the
  // picture isn't there.
  const index = items.findIndex((item) => item.galleryId === galleryId)
  if (!groupId || index < 0) return false
  await FullscreenService.showSlides(
    items.map((item) => slideOf(groupId, item, thumbnail)),
    index,
  )
  return true
}
