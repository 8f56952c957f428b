import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { EventWrapper } from './Event'
import { eventStore } from './eventStore'

export const showDetails = (groupWrapper: GroupWrapper, eventWrapper: EventWrapper) =>
  openDialog(
    ZvModalService.showEventDetails({ groupWrapper, eventWrapper }),
    'EventCacheService: Error opening an event',
  )

/** Gives nothing when the event isn't held. */
export function showHeldEvent(groupId: Id, eventId: Id) {
  const groupWrapper = GroupCacheService.getGroupWrapper(groupId)
  const eventWrapper = eventStore.find(groupId, eventId)
  return groupWrapper && eventWrapper && showDetails(groupWrapper, eventWrapper)
}

/** An event that hasn't come yet isn't gone. */
const textWhileLoading = () =>
  ['first_loading', 'loading'].includes(eventStore.metaData.eventsLoadingState) ? t('common.text.loading') : undefined

/** Nothing when the event is gone. */
export const nameOfEvent = (groupId: Id, eventId: Id) =>
  eventStore.find(groupId, eventId)?.event.name ?? textWhileLoading()
