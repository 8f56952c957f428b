import { computed, watch, type ShallowRef } from 'vue'
import { listState } from '@/ui/blocks/listState'
import { useRefreshWhileShown } from '@/shell/update/refreshWhileShown'
import { useViewEvents } from '@/shell/useViewEvents'
import type { Id } from '@/shell/records'
import { GalleryCacheService } from './GalleryCacheService'
import { openGallerySwiper } from './galleryPictures'
import { useGalleryScroll } from './useGalleryScroll'

type Box = Readonly<ShallowRef<HTMLElement | null>>

const findThumbnail = (galleryId: string) =>
  document.querySelector<HTMLElement>(`.zv-gallery-grid__thumb-img[data-gallery-id="${CSS.escape(galleryId)}"]`)

export function useGalleryController(box: Box, content: Box) {
  const images = computed(() => GalleryCacheService.getImagesForActiveGroup() ?? [])
  const state = computed(() =>
    listState(
      GalleryCacheService.getGalleryMetaData().imagesLoadingState,
      'gallery.hint.images_could_not_be_refreshed',
    ),
  )
  const scroll = useGalleryScroll(box, content, () => images.value)
  let isShown = false
  let wasShown = false

  // A failure isn't lost here: the tab tells of it.
  const refresh = (force: boolean) => void GalleryCacheService.refreshGallery(force).catch(() => undefined)

  function entered() {
    isShown = true
    // Who looks at a gallery that was never loaded shall not wait for its turn, and the group can be open for hours already.
    refresh(!wasShown || !GalleryCacheService.getImagesForActiveGroup())
    wasShown = true
  }
  useViewEvents({ entered, left: () => void (isShown = false) })
  // Asks for the gallery regularly: nobody is told of pictures that others delete.
  useRefreshWhileShown('gallery-tab', () => refresh(true))

  watch(GalleryCacheService.getGroupId, () => {
    scroll.scrollToBottom()
    if (isShown) entered()
  })

  return {
    groupId: GalleryCacheService.getGroupId,
    images,
    isLoaded: computed(() => Boolean(GalleryCacheService.getImagesForActiveGroup())),
    state,
    layout: scroll.layout,
    rows: scroll.rows,
    scrolled: scroll.scrolled,
    refreshGallery: () => refresh(true),
    openGallerySwiper: (galleryId: Id) => void openGallerySwiper(galleryId, findThumbnail),
  }
}
