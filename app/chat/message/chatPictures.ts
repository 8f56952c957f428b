import { ZvFileCacheService } from '@/document/data/ZvFileCacheService'
import { FullscreenService } from '@/document/viewer/FullscreenService'
import { GalleryCacheService } from '@/group/gallery/GalleryCacheService'
import { openGallerySwiper } from '@/group/gallery/galleryPictures'
import type { Id } from '@/shell/records'

async function showAlone(groupId: Id, galleryId: Id, thumbnail?: HTMLElement) {
  const imageUrl = await ZvFileCacheService.getGalleryPreviewUrl(groupId, galleryId)
  await FullscreenService.show([{ imageUrl, thumbnail }])
}

/** Opens a picture of a chat among those before and after it. */
export async function showChatPicture(groupId: Id, galleryId: Id, thumbnail?: HTMLElement) {
  const open = async () =>
    groupId === GalleryCacheService.getGroupId() &&
    openGallerySwiper(galleryId, (id) => (id === galleryId ? thumbnail : undefined))
  if (await open()) return
  // The picture has just come, or the gallery wasn't loaded yet.
  await GalleryCacheService.refreshGallery(true).catch(() => undefined)
  if (!(await open())) await showAlone(groupId, galleryId, thumbnail)
}
