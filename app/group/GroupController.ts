import { computed, onScopeDispose } from 'vue'
import * as navigationHistory from '@/navigation/navigationHistory'
import { NavigationService } from '@/navigation/NavigationService'
import { openGroupAddress } from '@/navigation/openGroupAddress'
import { appEvents } from '@/shell/events'
import { router } from '@/shell/router'
import { useRefreshWhileShown } from '@/shell/update/refreshWhileShown'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { listState } from '@/ui/blocks/listState'
import { GroupCacheService } from './data/GroupCacheService'
import type { GroupWrapper } from './GroupWrapper'
import { tabsOf } from './groupTabs'
import { isGroupOnScreen, useShownGroup } from './useShownGroup'

/** In milliseconds: members wait for a chat that is opened to them again, and only its record tells of that. */
const FOLLOWED = 15_000

const activeId = () => GroupCacheService.getGroupsMetaData().activeGroupWrapper?.group.id
const textOf = (value: unknown) => (typeof value === 'string' && value) || undefined

/** Keeps the address and the open group the same: whoever copies the address leads others here. */
function synchroniseAddress() {
  if (!isGroupOnScreen()) return
  const { path, query } = router.currentRoute.value
  const opened = activeId()
  const [groupId, eventId, galleryId] = [query.groupId, query.eventId, query.galleryId].map(textOf)
  if (!groupId && opened) void router.replace({ query: { ...query, groupId: opened } })
  else if (!groupId) NavigationService.navigateToHome()
  else if (groupId !== opened || eventId) openGroupAddress(path, groupId, { eventId, galleryId })
}

/** The address leads to a group that isn't there yet: what is written now must not reach the one before. */
const isAwaited = () => {
  const groupId = textOf(router.currentRoute.value.query.groupId)
  return Boolean(isGroupOnScreen() && groupId && !GroupCacheService.existsCachedGroup(groupId))
}

/** The frame around the tabs of the open group. */
export function useGroupController() {
  const shownGroup = useShownGroup()
  /**
   * The open group; the one before while another screen is in front: tabs that came back there would take themselves
   * for a part of that screen.
   */
  const groupWrapper = computed<GroupWrapper | undefined>((before) =>
    isGroupOnScreen() ? (isAwaited() ? undefined : shownGroup.value) : before,
  )
  const place = navigationHistory.current()
  let isOver = false
  let stopFollowing: (() => void) | undefined

  ZvUpdateService.afterStartup(
    'group',
    () => {
      if (isOver) return
      synchroniseAddress()
      stopFollowing = router.afterEach((_to, _from, failure) => {
        if (!failure) synchroniseAddress()
      })
      const opened = activeId()
      // Somebody who went back at once is on the way to another screen.
      if (opened && navigationHistory.current() === place) NavigationService.pushGroupToHistory(opened)
    },
    true,
  )
  useRefreshWhileShown('group', GroupCacheService.refreshActiveGroup, FOLLOWED)
  onScopeDispose(() => {
    isOver = true
    stopFollowing?.()
  })

  const tabs = computed(() => (groupWrapper.value ? tabsOf(groupWrapper.value) : []))
  return {
    groupWrapper,
    tabs,
    /** Why there is no group yet. */
    error: computed(() => listState(GroupCacheService.getGroupsMetaData().groupsLoadingState).error),
    retry: () => appEvents.send('menu:refresh'),
  }
}
