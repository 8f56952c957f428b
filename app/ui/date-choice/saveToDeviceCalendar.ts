import { BASE_CONFIG, Config } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { NotificationFactory } from '../modal/NotificationFactory'
import { reportFailure } from '../modal/reportFailure'
import { ZvPopupService } from '../modal/ZvPopupService'
import { deviceCalendar } from './deviceCalendar'

export const tellCalendarFailure = (error: unknown, logText: string) =>
  reportFailure(error, logText, {
    tell: ['events.notification.body.save_calendar_entry_error', 'events.notification.title.save_calendar_entry_error'],
  })

function tellRefusal() {
  const body = `events.savetocalendar.popover.body.no_permission_${Config.OS.isIOS ? 'ios' : 'not_ios'}` as const
  void ZvPopupService.alert(
    t('events.savetocalendar.popover.title.no_permission'),
    t(body, { appName: BASE_CONFIG.settings.appName }),
  )
}

/**
 * Writes something into the calendar of the device and tells the user how it went; `save` gives nothing when they have
 * changed their mind. Without a right `mayAsk` decides whether they hear of it.
 */
export async function saveToDeviceCalendar(save: () => Promise<unknown>, logText: string, mayAsk = true) {
  try {
    if (!(await deviceCalendar.service?.requestWritePermission())) return mayAsk ? tellRefusal() : undefined
    if (await save()) NotificationFactory.success(t('events.notification.body.save_calendar_entry_success'))
  } catch (error) {
    tellCalendarFailure(error, logText)
  }
}
