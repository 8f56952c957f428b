import type { Id } from '@/shell/records'

interface MessageGallery {
  refreshGallery(force: boolean): unknown
  removeImage(groupId: Id, galleryId: Id): unknown
}

/** The cache of pictures builds on the messages and registers here. */
export const messageLinks: { gallery?: MessageGallery } = {}
