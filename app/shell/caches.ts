import type { Id } from './records'

export interface GroupReference {
  group: { id: Id }
}

interface ClearableCache {
  clearCache(): unknown
}
interface GroupContentCache {
  clearCacheForGroup(groupWrapper: GroupReference): unknown
  clearCacheForAllGroups(): unknown
}

/** What clearing the local data asks of each cache. */
export interface Caches {
  UserCacheService: { clearCache(): Promise<unknown> }
  GroupCacheService: {
    getGroupsMetaData(): { activeGroupWrapper?: GroupReference | null }
    /** Without an id no group is active. */
    setActiveGroup(groupId?: Id): unknown
    /** Empties the list of groups and loads it again; a given group is opened then. */
    refreshGroupWrappers(groupId?: Id): Promise<unknown>
  }
  MessagesCacheService: GroupContentCache & { closeGroupConnection(): unknown }
  EventCacheService: GroupContentCache
  GalleryCacheService: GroupContentCache
  ZvDocumentCacheService: GroupContentCache
  ZvFileCacheService: {
    clearCompleteCache(): Promise<unknown>
    clearGroupCacheForImages(groupId: Id): Promise<unknown>
    clearGroupCacheForDocuments(groupId: Id): Promise<unknown>
  }
  BadgeCacheService: { reset(): unknown }
  ChannelCacheService: ClearableCache
  CalendarCacheService: ClearableCache
  MapCacheService: ClearableCache
  LinkCacheService: ClearableCache
  DocumentDispatchCacheService: ClearableCache
  FormCacheService: ClearableCache
}

/** For `CacheService` alone. Each cache puts itself in when it starts; one that hasn't started has nothing to clear. */
export const caches: Partial<Caches> = {}
