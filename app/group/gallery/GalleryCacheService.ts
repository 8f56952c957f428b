import { reactive, shallowReactive, shallowRef } from 'vue'
import { caches, type GroupReference } from '@/shell/caches'
import type { Id } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'
import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { ChangedGroup, GroupsMetaData } from '../GroupWrapper'
import { GalleryDataService } from './GalleryDataService'
import { addImages, arrangeItems, type GalleryItem } from './GalleryItem'

export interface GalleryMetaData {
  imagesLoadingState: 'gallery_first_loading' | 'gallery_refreshing' | 'gallery_loaded' | 'gallery_error_refreshing'
}
type GalleryMap = Record<Id, readonly GalleryItem[]>

const MAP = 'cachedGalleryMap'
const META_DATA = 'galleryMetaData'
const VERSION = 'currentGalleryCacheVersion'
/** Layout of what is stored. */
const NECESSARY_GALLERY_CACHE_VERSION = '1.4'
const LOAD_AFTER_GROUP_CHANGE = 3000
const FIRST_REFRESH = 8000

/** Lists are replaced, never changed: thousands of pictures need no proxies. */
let galleries = shallowReactive<GalleryMap>({})
let metaData = reactive<GalleryMetaData>({ imagesLoadingState: 'gallery_first_loading' })
/** The group whose gallery is kept up to date. */
const currentGroupId = shallowRef<Id>()
/** The newest load of each group that is still running. */
const running = new Map<Id, Promise<void>>()
/** Deleted here: the answer to an earlier request may still name them. */
const deleted = new Set<Id>()
let hasResumed = false

function restore() {
  const map = zvStorage.p[MAP] as GalleryMap | undefined
  const stored = zvStorage.p[META_DATA] as GalleryMetaData | undefined
  const groups = zvStorage.p.groupsMetaData as GroupsMetaData | undefined
  const isOurs = Boolean(groups?.userId) && groups?.userId === UserService.getUserId()
  if (!isOurs || !map || !stored || zvStorage.p[VERSION] !== NECESSARY_GALLERY_CACHE_VERSION) return reset()
  galleries = shallowReactive(map)
  metaData = reactive(stored)
  currentGroupId.value = groups?.activeGroupWrapper?.group.id
  setState(galleries[currentGroupId.value ?? ''] ? 'gallery_loaded' : 'gallery_first_loading')
}

function reset() {
  currentGroupId.value = undefined
  running.clear()
  for (const groupId of Object.keys(galleries)) delete galleries[groupId]
  metaData.imagesLoadingState = 'gallery_first_loading'
  zvStorage.set(MAP, galleries)
  zvStorage.set(META_DATA, metaData)
  zvStorage.set(VERSION, NECESSARY_GALLERY_CACHE_VERSION)
}

function setState(state: GalleryMetaData['imagesLoadingState']) {
  metaData.imagesLoadingState = state
  zvStorage.changed(META_DATA)
}

function setList(groupId: Id, items: readonly GalleryItem[] | undefined) {
  if (items) galleries[groupId] = items
  else delete galleries[groupId]
  zvStorage.changed(MAP)
}

const isCurrent = (groupId: Id) => groupId === currentGroupId.value

/** Loads the whole list of the open group, or what came after its last picture. */
function load(isWhole: boolean): Promise<void> {
  const groupId = currentGroupId.value
  if (!groupId) return Promise.resolve()
  const known = running.get(groupId)
  if (known) return known
  const loading = loadGroup(groupId, isWhole, () => running.get(groupId) === loading)
  running.set(groupId, loading)
  const end = () => {
    if (running.get(groupId) === loading) running.delete(groupId)
  }
  loading.then(end, end)
  return loading
}

async function loadGroup(groupId: Id, isWhole: boolean, isNewest: () => boolean) {
  const lastId = isWhole ? undefined : galleries[groupId]?.at(-1)?.galleryId
  setState('gallery_refreshing')
  try {
    const images = await sameSession(GalleryDataService.findGroupGalleryMetadata(groupId, lastId))
    if (!isNewest()) return
    if (images) {
      const news = images.filter(({ galleryId }) => !deleted.has(galleryId))
      setList(groupId, addImages((lastId && galleries[groupId]) || [], news))
    } else zvRemoteLogger.error(`GalleryCacheService: No result from server, last gallery image id: ${lastId}`)
    if (isCurrent(groupId)) setState(images ? 'gallery_loaded' : 'gallery_error_refreshing')
  } catch (error) {
    if (isNewest() && isCurrent(groupId)) setState('gallery_error_refreshing')
    if (!ServerErrorService.handleError(error, true))
      zvRemoteLogger.error('GalleryCacheService: Error finding gallery metadata', error)
    throw error
  }
}

/** Loads everything with `force`, else what is new after the app was away. */
function refreshGallery(force = false): Promise<void> {
  if (!force && !hasResumed) return Promise.resolve()
  if (!force) hasResumed = false
  return load(force)
}

/** For callers who only look at the loading state. */
const loadInBackground = () => void load(true).catch(() => undefined)

/** A message has brought a picture. The answer to a load that is running may not name it. */
async function imagePosted() {
  const earlier = running.get(currentGroupId.value ?? '')
  await earlier?.catch(() => undefined)
  loadInBackground()
}

function changeGroup(groupId: Id | undefined, delay: number) {
  currentGroupId.value = groupId
  if (!groupId) return
  setState('gallery_first_loading')
  ZvUpdateService.callWithDelayGroupSpecific('gallery_load_images', groupId, delay, loadInBackground)
}

function removeImage(groupId: Id, galleryId: Id) {
  deleted.add(galleryId)
  const items = galleries[groupId]
  if (items) setList(groupId, arrangeItems(items.filter((item) => item.galleryId !== galleryId)))
}

function clearCacheForGroup({ group }: GroupReference) {
  running.delete(group.id)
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
  imagePosted,
  removeImage,
  clearCacheForAllGroups: reset,
  clearCacheForGroup,
}
