import { computed, nextTick, reactive, shallowRef, watch } from 'vue'
import type { Id } from '@/shell/records'
import { useRefreshWhileShown } from '@/shell/update/refreshWhileShown'
import { useViewEvents } from '@/shell/useViewEvents'
import { NavigationService } from '@/navigation/NavigationService'
import { listState } from '@/ui/blocks/listState'
import type { MapView as Viewport } from '@/ui/map/mapProvider'
import { homeButton } from '@/ui/menu/homeButton'
import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ZvScreenDimensionsService } from '@/ui/screen/ZvScreenDimensionsService'
import { MapCacheService } from '../data/MapCacheService'
import { pinsOf, viewOf } from './locations'

/** The map on screen: its pins, the part of the world that it shows, and what its reader may do. */
export function useMapPageController(mapId: Id) {
  const wrapper = computed(() => MapCacheService.find(mapId))
  const map = computed(() => wrapper.value?.map)
  const entries = computed(() => (map.value ? MapCacheService.shownEntries(map.value) : []))
  const pins = computed(() => (map.value ? pinsOf({ types: map.value.types, entries: entries.value }) : []))

  const view = shallowRef<Viewport>()
  /** The map follows changes: while somebody looks at a part of it, what others change doesn't take them away. */
  let isFollowing = false
  /** The map goes back to all locations when one of them has moved, not when its text is another one. */
  watch(
    () => map.value && pins.value.map(({ latitude, longitude }) => `${latitude},${longitude}`).join(),
    (places) => {
      if (isFollowing && view.value && places !== undefined) return
      const screen = ZvScreenDimensionsService.getScreenDimensions()
      view.value = places === undefined ? undefined : viewOf(pins.value, screen)
    },
    { immediate: true },
  )

  const selected = shallowRef<Id>()
  const location = computed(() => entries.value.find(({ entryId }) => entryId === selected.value))
  const isPhone = () => ZvScreenDimensionsService.getScreenDimensions().isPhone
  const showHome = () => homeButton.show('map')
  watch(location, (isOpen) => (isOpen && isPhone() ? homeButton.hide('map') : showHome()))

  const refresh = () => MapCacheService.refresh().catch(() => undefined) // its state tells

  useViewEvents({
    entered() {
      NavigationService.closeTheWronglyOpenedArticleDialog()
      void refresh()
    },
    left() {
      selected.value = undefined
      showHome()
    },
  })
  useRefreshWhileShown(`map/${mapId}`, async () => {
    isFollowing = true
    await refresh()
    await nextTick()
    isFollowing = false
  })

  return reactive({
    wrapper,
    map,
    pins,
    view,
    selected,
    location,
    state: computed(() => listState(MapCacheService.loadingState())),
    refresh,
    mayEdit: computed(() => map.value && MapCacheService.mayEdit(map.value)),
    mayAdd: computed(() => map.value && MapCacheService.mayEditEntries(map.value)),
    editMap: () => openDialog(ZvModalService.showAddOrEditMap({ map: map.value })),
    addLocation: () => openDialog(ZvModalService.showAddOrEditLocation({ map: map.value! })),
  })
}
