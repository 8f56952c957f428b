import { reactive, shallowReactive, shallowRef } from 'vue'
import { ZvFileCacheService } from '@/document/data/ZvFileCacheService'
import { caches, type GroupReference } from '@/shell/caches'
import type { Id } from '@/shell/records'
import { appEvents } from '@/shell/events'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { singleFlight } from '@/shell/singleFlight'
import { isListOf, isMapOf, storedState } from '@/shell/storage/storedState'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { ChangedGroup, GroupsMetaData } from '../GroupWrapper'
import { GalleryDataService } from './GalleryDataService'
import { addImages, type GalleryItem } from './GalleryItem'

interface GalleryMetaData {
  imagesLoadingState: 'gallery_first_loading' | 'gallery_refreshing' | 'gallery_loaded' | 'gallery_error_refreshing'
}
type GalleryMap = Record<Id, readonly GalleryItem[]>

const groupsOfLastRun = () => zvStorage.p.groupsMetaData as GroupsMetaData | undefined
const stored = storedState<{ galleries: GalleryMap; metaData: GalleryMetaData }>({
  keys: { galleries: 'cachedGalleryMap', metaData: 'galleryMetaData' },
  version: ['currentGalleryCacheVersion', '1.4'],
  owner: () => groupsOfLastRun()?.userId,
  isUsable: (last) => isMapOf(last.galleries, (items) => isListOf(items, ({ galleryId }) => galleryId)),
})

const LOAD_AFTER_GROUP_CHANGE = 3000
const FIRST_REFRESH = 8000

/** Lists are replaced, never changed: thousands of pictures need no proxies. */
let galleries = shallowReactive<GalleryMap>({})
let metaData = reactive<GalleryMetaData>({ imagesLoadingState: 'gallery_first_loading' })
/** The group whose gallery is kept up to date. */
const currentGroupId = shallowRef<Id>()
/** Deleted here: the answer to an earlier request may still name them. */
const deleted = new Set<Id>()
let hasResumed = false

function restore() {
  const state = stored.hasOldLayout() ? undefined : stored.restore()
  if (!state) return reset()
  galleries = shallowReactive(state.galleries)
  metaData = reactive(state.metaData)
  currentGroupId.value = groupsOfLastRun()?.activeGroupWrapper?.group.id
  setState(galleries[currentGroupId.value ?? ''] ? 'gallery_loaded' : 'gallery_first_loading')
}

function reset() {
  currentGroupId.value = undefined
  loads.forget()
  for (const groupId of Object.keys(galleries)) delete galleries[groupId]
  metaData.imagesLoadingState = 'gallery_first_loading'
  stored.reset({ galleries, metaData })
}

function setState(state: GalleryMetaData['imagesLoadingState']) {
  metaData.imagesLoadingState = state
  stored.changed('metaData')
}

function setList(groupId: Id, items: readonly GalleryItem[] | undefined) {
  if (items) dropMissing(groupId, items)
  if (items) galleries[groupId] = items
  else delete galleries[groupId]
  stored.changed('galleries')
}

/** What was deleted leaves no file behind. */
function dropMissing(groupId: Id, items: readonly GalleryItem[]) {
  const left = new Set(items.map(({ galleryId }) => galleryId))
  for (const { galleryId } of galleries[groupId] ?? [])
    if (!left.has(galleryId)) void ZvFileCacheService.clearGalleryImageCache(groupId, galleryId)
}

const isCurrent = (groupId: Id) => groupId === currentGroupId.value

/** Loads the whole list of a group, or what came after its last picture. */
const loads = singleFlight(async (isOver, groupId: Id, isWhole: boolean) => {
  const lastId = isWhole ? undefined : galleries[groupId]?.at(-1)?.galleryId
  setState('gallery_refreshing')
  try {
    const images = await GalleryDataService.findGroupGalleryMetadata(groupId, lastId)
    if (isOver()) return
    if (images) {
      const news = images.filter(({ galleryId }) => !deleted.has(galleryId))
      setList(groupId, addImages((lastId && galleries[groupId]) || [], news))
    } else zvRemoteLogger.error(`GalleryCacheService: No result from server, last gallery image id: ${lastId}`)
    if (isCurrent(groupId)) setState(images ? 'gallery_loaded' : 'gallery_error_refreshing')
  } catch (error) {
    if (isOver()) return
    if (isCurrent(groupId)) setState('gallery_error_refreshing')
    reportFailure(error, 'GalleryCacheService: Error finding gallery metadata')
    throw error
  }
})

/** Loads everything with `force`, else what is new after the app was away. */
function refreshGallery(force = false): Promise<void> {
  if (!force && !hasResumed) return Promise.resolve()
  if (!force) hasResumed = false
  const groupId = currentGroupId.value
  return groupId ? loads.join(groupId, force) : Promise.resolve()
}

/** For callers who only look at the loading state. */
const loadInBackground = () => void refreshGallery(true).catch(() => undefined)

/** A message has brought pictures of a group, or taken them along. The answer to a load that is running may not know it. */
async function imagesChanged(groupId: Id) {
  await loads.settled(groupId)
  if (isCurrent(groupId)) loadInBackground()
}

function changeGroup(groupId: Id | undefined, delay: number) {
  currentGroupId.value = groupId
  if (!groupId) return
  setState('gallery_first_loading')
  ZvUpdateService.callWithDelayGroupSpecific('gallery_load_images', groupId, delay, loadInBackground)
}

function removeImage(groupId: Id, galleryId: Id) {
  deleted.add(galleryId)
  const items = galleries[groupId]?.filter((item) => item.galleryId !== galleryId)
  if (items) setList(groupId, items)
}

function clearCacheForGroup({ group }: GroupReference) {
  loads.forget(group.id)
  setList(group.id, undefined)
  changeGroup(group.id, 0)
}

/** Brings back the galleries of the last run. Needs the groups. */
function start() {
  restore()
  ZvUpdateService.onStartup('gallery', () => {
    const groupId = currentGroupId.value
    if (groupId) ZvUpdateService.callWithDelayGroupSpecific('gallery_refresh', groupId, FIRST_REFRESH, loadInBackground)
  })
  ZvUpdateService.onResumeOrOnline('gallery', () => void (hasResumed = true))
  ZvUpdateService.onSignInAndSignOut('gallery', reset, reset)
  ZvUpdateService.onChangeGroup('gallery', (data) =>
    changeGroup((data as ChangedGroup).newActiveGroupWrapper?.group.id, LOAD_AFTER_GROUP_CHANGE),
  )
  appEvents.on('group:clearcache', ({ groupId }) => {
    if (currentGroupId.value && !isCurrent(groupId)) setList(groupId, undefined)
  })
  caches.GalleryCacheService = GalleryCacheService
}

/** The pictures that were posted in each chat, oldest first. */
export const GalleryCacheService = {
  start,
  /** Live; nothing while no group is open. */
  getImagesForActiveGroup: () => galleries[currentGroupId.value ?? ''],
  getGalleryMetaData: () => metaData,
  getGroupId: () => currentGroupId.value,
  refreshGallery,
  imagesChanged,
  removeImage,
  clearCacheForAllGroups: reset,
  clearCacheForGroup,
}
