/*
 * Opens the matching editing dialog for each kind of record that can name a user group. Each entry
 * hands its record and a modal id to the modal service, and `wait` turns what the dialog resolves
 * with into a yes or no. Callers can use that answer to decide whether the usages have to be
 * loaded again.
 */
import type { Calendar } from '@/calendar/data/Calendar'
import type { ChannelWrapper } from '@/channel/ChannelWrapper'
import type { DocumentDispatchDefinition } from '@/dispatch/data/Dispatch'
import type { FormTemplate } from '@/form/data/Form'
import type { GroupWrapper } from '@/group/GroupWrapper'
import type { QuickLink } from '@/link/data/Link'
import type { MapView } from '@/place/data/Map'
import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'

/** Resolves with whether something can have changed. */
async function wait(name: string, open: (modalId: string) => Promise<unknown>) {
  // The name serves twice: `editchannel` gives the modal id `modal-editchannel` and also stands in
  // the text for errors.
  const result = await openDialog(open(`modal-${name}`), `UsagesOfUserGroupController: Close ${name} modal with error`)
  // A dialog that closes without a result counts as unchanged.
  return Boolean(result)
}

/** The editors of what can name a user group. */
export const usageEditors = {
  channel: (channelWrapper: ChannelWrapper) =>
    wait('editchannel', (modalId) => ZvModalService.showEditChannel({ channelWrapper, modalId })),
  /** It doesn't tell whether something was changed. */
  group: async (groupWrapper: GroupWrapper) => {
    // The answer of `wait` is dropped but still awaited, so the true below comes only after the
    // dialog has been dealt with.
    await wait('groupsettings', (modalId) =>
      ZvModalService.showGroupSettings({ groupWrapper, calledFromAppAdminRealm: true, modalId }),
    )
    return true
  },
  formTemplate: (formTemplate: FormTemplate) =>
    wait('add-or-edit-form', (modalId) => ZvModalService.showAddOrEditFormTemplate({ formTemplate, modalId })),
  calendar: (calendar: Calendar) =>
    wait('add-or-edit-calendar', (modalId) => ZvModalService.showAddOrEditCalendar({ calendar, modalId })),
  map: (map: MapView) => wait('add-or-edit-map', (modalId) => ZvModalService.showAddOrEditMap({ map, modalId })),
  link: (link: QuickLink) =>
    wait('add-or-edit-link', (modalId) => ZvModalService.showAddOrEditLink({ link, modalId })),
  dispatchDefinition: (documentDispatchDefinition: DocumentDispatchDefinition) =>
    wait('add-or-edit-document-definition', (modalId) =>
      ZvModalService.showAddOrEditDocumentDispatchDefinition({ documentDispatchDefinition, modalId }),
    ),
}
