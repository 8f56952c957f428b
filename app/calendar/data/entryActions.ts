/** What people do with an entry. */
import { popupTexts } from '@/shell/languages/popupTexts'
import { t } from '@/shell/languages/texts'
import { deviceCalendar } from '@/ui/date-choice/deviceCalendar'
import { saveToDeviceCalendar } from '@/ui/date-choice/saveToDeviceCalendar'
import { openDialog } from '@/ui/modal/openDialog'
import { showActions } from '@/ui/modal/showActions'
import { whenUsed } from '@/ui/modal/whenUsed'
import { withProgress } from '@/ui/modal/withSpinner'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { nameOf } from '@/user/custom-fields/customFields'
import type { EditCalendarEntryParameters } from '../dialogs'
import type { CalendarEntryWrapper, CalendarWrapper } from './Calendar'
import { momentsOf } from './calendarEntries'

export const entryChanges = whenUsed(
  () => import('./entryChanges'),
  'addCalendarEntry',
  'saveCalendarEntry',
  'deleteCalendarEntry',
)

const edit = (parameters: EditCalendarEntryParameters) =>
  openDialog(ZvModalService.showAddOrEditCalendarEvent(parameters))

async function remove({ calendar }: CalendarWrapper, { entry }: CalendarEntryWrapper) {
  const isWanted = await ZvPopupService.confirmDeletion(...popupTexts('events.popup', 'delete_event_scheduled'))
  if (!isWanted) return
  const deletion = withProgress('delete', () => entryChanges.deleteCalendarEntry(calendar.id, entry.entryId))
  await deletion.catch(() => undefined) // the user has been told
}

/** Offers what can be done with an entry, to those who may write in the calendar. */
export const showCalendarEventActionSheet = (
  wrapper: CalendarEntryWrapper,
  calendarWrapper: CalendarWrapper,
  click?: Event,
) =>
  showActions<unknown>(
    nameOf(wrapper.entry.names),
    [
      {
        text: t('events.edit.navbar.label.edit_scheduled_event'),
        icon: 'edit',
        run: () => edit({ calendarWrapper, calendarEntry: wrapper.entry }),
      },
      {
        text: t('events.link.label.delete_event_scheduled'),
        icon: 'delete',
        isNegative: true,
        run: () => remove(calendarWrapper, wrapper),
      },
    ],
    click,
  )

/** Copies the entry into the calendar of the device. */
export const saveEventToCalendar = ({ entry }: CalendarEntryWrapper) =>
  saveToDeviceCalendar(
    async () =>
      deviceCalendar.service?.createEntry({
        title: nameOf(entry.names),
        notes: nameOf(entry.descriptions ?? {}),
        ...momentsOf(entry),
      }),
    'CalendarCacheService: Error saving an entry to the calendar',
  )

/** Opens the editor for a new entry, on the given day if there is one. */
export const addEvent = (calendarWrapper: CalendarWrapper, selectedDate?: Date) =>
  edit({ calendarWrapper, selectedDate })
