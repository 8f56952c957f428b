import { saveInBrowser } from '@/ui/utilities/blobs'
import { t } from '@/shell/languages/texts'
import { saveToDeviceCalendar, tellCalendarFailure } from '@/ui/date-choice/saveToDeviceCalendar'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { EventWrapper } from './data/Event'
import { EventCacheService } from './data/EventCacheService'
import { EventDataService } from './data/EventDataService'

const FAILURE = 'EventShowController: Error saving an event to the calendar'

/** Copies the event into the calendar of the device. Without a right `mayAsk` decides whether the user hears of it. */
export const saveEventToCalendar = (wrapper: EventWrapper, mayAsk = true) =>
  saveToDeviceCalendar(() => EventCacheService.createUpdateOrDeleteCalendarEntry(wrapper), FAILURE, mayAsk)

/** Browsers get a file that every calendar understands. */
export async function downloadIcsFile({ event }: EventWrapper) {
  try {
    const { iCal } = await EventDataService.loadIcsFile(event.id, event.groupId)
    saveInBrowser(new Blob([iCal], { type: 'text/calendar' }), `${event.name}.ics`)
    void ZvPopupService.showWithDoNotShowAgainOption(
      t('events.notification.title.save_ics_file_success'),
      t('events.notification.body.save_ics_file_success'),
      'doNotShowOpenIcsFile',
      t('events.notification.notification.save_ics_file_success'),
    )
  } catch (error) {
    tellCalendarFailure(error, FAILURE)
  }
}
