import { ZvFileCacheService } from '@/document/data/ZvFileCacheService'
import { FullscreenService } from '@/document/viewer/FullscreenService'
import { ZvPhotoSwipeService } from '@/document/viewer/ZvPhotoSwipeService'
import type { Id } from '@/shell/records'

type ShowPicture = (groupId: Id, galleryId: Id, thumbnail?: HTMLElement) => Promise<unknown>

async function showAlone(groupId: Id, galleryId: Id, thumbnail?: HTMLElement) {
  const imageUrl = await ZvFileCacheService.getGalleryPreviewUrl(groupId, galleryId)
  await ZvPhotoSwipeService.show(await FullscreenService.showFullscreenImage([{ imageUrl, thumbnail }]), 0)
}

/** Opens a picture of a chat. The group's gallery puts its own way in here, which shows it among all others. */
export const chatPictures: { show: ShowPicture } = { show: showAlone }
