import { computed } from 'vue'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { listState } from '@/ui/blocks/listState'
import type { GroupWrapper } from '@/group/GroupWrapper'

/** The groups and chats of the menu in their order: by name, small chats before large ones. */
export function groupLists(wrappers: GroupWrapper[]) {
  const { compare } = new Intl.Collator(ZvLanguageService.getLanguage(), { numeric: true })
  const byName = wrappers.toSorted((a, b) => compare(a.displayName, b.displayName))
  const groups = byName.filter(({ group }) => !group.rapid)
  const chats = byName.filter(({ group }) => group.rapid)
  const isFavorite = ({ group }: GroupWrapper) => group.favorite
  return {
    groups,
    chats: chats.toSorted((a, b) => (a.rapidGroupMemberCount ?? 0) - (b.rapidGroupMemberCount ?? 0)),
    favorites: [...groups.filter(isFavorite), ...chats.filter(isFavorite)],
  }
}

/** One computed value for all sections: sorting hundreds of groups takes its time. */
const lists = computed(() => groupLists(GroupCacheService.getGroupWrappers()))

/** What the sections of the menu show: the lists, the group on screen, and how the loading goes. */
export function useGroupLists() {
  const metaData = computed(() => GroupCacheService.getGroupsMetaData())
  const state = computed(() =>
    listState(
      metaData.value.groupsLoadingState,
      'sidemenu.hint.groups_not_loaded',
      'sidemenu.hint.groups_not_refreshed',
    ),
  )
  const isLoading = computed(() => state.value.loading && !state.value.refreshing)
  return {
    lists,
    openGroup: computed(() => metaData.value.activeGroupWrapper?.group),
    isLoading,
    /** What went wrong with the loading of the list; a tap on it tries again. */
    hint: computed(() => state.value.error),
    isLoaded: computed(() => !isLoading.value && !state.value.error),
  }
}
