import { saveInBrowser } from '@/ui/utilities/blobs'
import { BASE_CONFIG, Config } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { deviceCalendar } from '@/ui/date-choice/deviceCalendar'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { EventWrapper } from './data/Event'
import { EventCacheService } from './data/EventCacheService'
import { EventDataService } from './data/EventDataService'

const tellFailure = (error: unknown) =>
  reportFailure(error, 'EventShowController: Error saving an event to the calendar', {
    tell: ['events.notification.body.save_calendar_entry_error', 'events.notification.title.save_calendar_entry_error'],
  })

function tellRefusal() {
  const body = `events.savetocalendar.popover.body.no_permission_${Config.OS.isIOS ? 'ios' : 'not_ios'}`
  void ZvPopupService.alert(
    t('events.savetocalendar.popover.title.no_permission'),
    t(body, { appName: BASE_CONFIG.settings.appName }),
  )
}

/** Copies the event into the calendar of the device. Without a right `mayAsk` decides whether the user hears of it. */
export async function saveEventToCalendar(wrapper: EventWrapper, mayAsk = true) {
  try {
    if (!(await deviceCalendar.service?.requestWritePermission())) return mayAsk ? tellRefusal() : undefined
    const isSaved = await EventCacheService.createUpdateOrDeleteCalendarEntry(wrapper)
    if (isSaved) NotificationFactory.success(t('events.notification.body.save_calendar_entry_success'))
  } catch (error) {
    tellFailure(error)
  }
}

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
    tellFailure(error)
  }
}
