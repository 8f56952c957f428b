import { computed, onMounted, ref, watch } from 'vue'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { isGroupOnScreen, useShownGroup } from '@/group/useShownGroup'
import { isListCovered } from '@/navigation/coveredList'
import { BadgeCacheService } from '@/notification/badge/BadgeCacheService'
import { appEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import { router } from '@/shell/router'
import { userServices } from '@/shell/subjects'
import { useRefreshWhileShown, useResumeWhileShown } from '@/shell/update/refreshWhileShown'
import { isPageCovered } from '@/ui/modal/layers'
import { ModalPresenterService } from '@/ui/modal/ModalPresenterService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { EventCacheService } from '../data/EventCacheService'
import { createEventMarks } from './eventMarks'

/** The events of the open group: those to come or those that are over, with marks on what is new. */
export function useEventsController() {
  const metaData = EventCacheService.getEventsMetaData()
  const groupWrapper = useShownGroup()
  const groupId = computed(() => groupWrapper.value?.group.id)
  const isPast = ref(false)

  const load = () =>
    EventCacheService[isPast.value ? 'getArchivedEvents' : 'getEvents']({ group: groupWrapper.value!.group })

  function toggle() {
    isPast.value = !isPast.value
    return load()
  }
  watch([groupId, isGroupOnScreen], () => (isPast.value = false))

  const marks = createEventMarks()
  /** The group whose events the user is looking at. While another group opens, the address still names the one before. */
  const seenGroupId = computed(() => {
    const { name, query } = router.currentRoute.value
    const isSeen = name === 'home.main.group.events' && query.groupId === groupId.value
    return isSeen && GroupCacheService.existsCachedGroup(groupId.value ?? '') ? groupId.value : undefined
  })
  const badges = () => groupWrapper.value?.badges

  /**
   * Whether the list of those to come isn't being looked at: who follows a link to one event hasn't seen what is new about
   * the others below it.
   */
  const isCovered = () =>
    isPast.value ||
    Boolean(router.currentRoute.value.query.eventId) ||
    isListCovered() ||
    ModalPresenterService.isModalDialogOpen()

  function seen() {
    if (seenGroupId.value && !isCovered() && badges()?.eventSum) BadgeCacheService.resetBadgeEvent(groupWrapper.value)
  }
  watch(
    [seenGroupId, badges, () => metaData.eventWrappersForActiveGroup],
    ([id, news, wrappers], [idBefore, newsBefore]) => {
      if (!id) return
      if (id !== idBefore) marks.clear()
      if (id !== idBefore && news?.eventSum) isPast.value = false
      if (id !== idBefore || news !== newsBefore) marks.add(news)
      marks.markAll(wrappers)
      seen()
    },
    { immediate: true },
  )
  watch(isCovered, seen)
  useResumeWhileShown('events-tab', seen)

  /** No badge tells of what the user has done on another device, such as a draft. */
  const follow = () => userServices.started.then(EventCacheService.refreshEvents)
  onMounted(follow)
  useRefreshWhileShown('events-tab', follow)

  // The list changes by itself under the eyes of whoever reads it. Nobody else needs to know, least of all while writing.
  appEvents.use('events:followed', ({ groupId: changedId }) => {
    if (changedId !== seenGroupId.value || isCovered() || isPageCovered()) return
    NotificationFactory.success(t('group.notification.refresh_events_success'))
  })

  return {
    groupWrapper,
    isPast,
    eventWrappers: computed(
      () => (isPast.value ? metaData.archivedEventWrappersForActiveGroup : metaData.eventWrappersForActiveGroup) ?? [],
    ),
    loadingState: computed(() => (isPast.value ? metaData.archivedEventsLoadingState : metaData.eventsLoadingState)),
    load,
    toggle,
  }
}
