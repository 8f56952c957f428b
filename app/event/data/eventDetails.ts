import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { shortName } from '@/ui/utilities/shortened'
import type { EventWrapper } from './Event'
import * as eventStore from './eventStore'

export const showDetails = (groupWrapper: GroupWrapper, eventWrapper: EventWrapper) =>
  openDialog(ZvModalService.showEventDetails({ groupWrapper, eventWrapper }))

/** Opens an event that is held; gives nothing when it isn't. */
export function showHeldEvent(groupId: Id, eventId: Id) {
  const groupWrapper = GroupCacheService.getGroupWrapper(groupId)
  const eventWrapper = eventStore.find(groupId, eventId)
  return groupWrapper && eventWrapper && showDetails(groupWrapper, eventWrapper)
}

/** The text in place of an unknown event while events load: it can still come. */
const textWhileLoading = () =>
  ['first_loading', 'loading'].includes(eventStore.metaData.eventsLoadingState) ? t('common.text.loading') : undefined

/** The name of an event; nothing when it is gone. */
export function nameOfEvent(groupId: Id, eventId: Id) {
  const wrapper = eventStore.find(groupId, eventId)
  return wrapper ? shortName(wrapper.event.name) : textWhileLoading()
}
