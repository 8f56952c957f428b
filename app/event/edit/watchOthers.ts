import { onScopeDispose } from 'vue'
import type { EventNotice } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { BackgroundUpdateService } from '@/shell/update/BackgroundUpdateService'
import { reportFailure } from '@/ui/modal/reportFailure'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { EventWrapper } from '../data/Event'
import { EventCacheService } from '../data/EventCacheService'

const texts = (what: string, { userDisplayName }: EventNotice) =>
  [t(`events.popup.title.${what}`), t(`events.popup.body.${what}`, { userDisplayName })] as const

/**
 * While an event is edited, tells the user what others do with it. The editor closes when there is nothing left to edit,
 * or when the user wants to see the event as it is now; else everything typed stays.
 */
export function watchOthers(
  group: { id: Id },
  eventId: () => Id | undefined,
  close: (result?: EventWrapper | 'deleted') => void,
) {
  let popup: ReturnType<typeof ZvPopupService.confirm> | ReturnType<typeof ZvPopupService.alert> | undefined

  async function reload(id: Id) {
    try {
      const event = await EventCacheService.load(group, id)
      close(event ? EventCacheService.getEventWrapper(group.id, id) : 'deleted')
    } catch (error) {
      reportFailure(error, 'ZvEditEventService: Error reloading an event that others have changed')
      close()
    }
  }

  /** The newest news takes the place of what was told before. */
  const on = (open: (notice: EventNotice) => NonNullable<typeof popup>, answered: (id: Id) => unknown) =>
    async function (notice: EventNotice) {
      if (notice.eventId !== eventId()) return
      popup?.close()
      popup = open(notice)
      if (await popup) await answered(notice.eventId)
    }

  const { listenToEventUpdated, listenToEventFinalized, listenToEventDeleted } = BackgroundUpdateService
  const ends = [
    listenToEventUpdated(
      on((notice) => ZvPopupService.confirm(...texts('reload_event', notice), t('common.button.yes_reload')), reload),
    ),
    listenToEventFinalized(
      on((notice) => ZvPopupService.alert(...texts('event_poll_closed_by_other_person', notice)), reload),
    ),
    listenToEventDeleted(
      on(
        (notice) => ZvPopupService.alert(...texts('event_deleted_by_other_person', notice)),
        () => close('deleted'),
      ),
    ),
  ]
  onScopeDispose(() => {
    for (const end of ends) end()
    popup?.close()
  })
}
