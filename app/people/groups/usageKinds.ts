import { mdiCalendarMonthOutline, mdiLinkVariant, mdiMapOutline, mdiTrayArrowUp } from '@quasar/extras/mdi-v7'
import { h, type VNode } from 'vue'
import ChannelIcon from '@/channel/entry/ChannelIcon.vue'
import GroupPicture from '@/group/picture/GroupPicture.vue'
import { formIcons } from '@/notification/formIcons'
import type { Id } from '@/shell/records'
import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { nameOf } from '@/user/custom-fields/customFields'
import { UsagesOfUserGroupService as service } from './UsagesOfUserGroupService'

/** Something that names a user group. */
export interface Usage {
  id: Id
  name?: string
  icon?: string
  /** A picture in place of the icon. */
  picture?: () => VNode
  /** The section in which it stands, when its kind has several. */
  section?: string
  /** Opens its editor; resolves with something when it can have changed. */
  edit(): Promise<unknown>
}
export interface UsageKind {
  /** The titles of the kind's sections. */
  sections: string[]
  find(userGroupId: Id): Promise<Usage[]>
}

function kind<Wrapper>(
  sections: string[],
  check: (userGroupId: Id) => Promise<Wrapper[]>,
  usageOf: (wrapper: Wrapper) => Usage,
): UsageKind {
  return { sections, find: async (userGroupId) => (await check(userGroupId)).map(usageOf) }
}

const formSections = { form: 'common.label.forms', campaign: 'common.label.campaigns', survey: 'common.label.surveys' }

/** What can name a user group, in the order in which it is shown. */
export const usageKinds = [
  kind(['common.label.channels'], service.checkInWhichChannelsIsUserGroupActive, (channelWrapper) => ({
    id: channelWrapper.channel.id,
    name: channelWrapper.name,
    picture: () => h(ChannelIcon, { channelWrapper }),
    edit: () => ZvModalService.showEditChannel({ channelWrapper }),
  })),
  kind(['common.label.groups'], service.checkInWhichGroupsIsUserGroupActive, (groupWrapper) => ({
    id: groupWrapper.group.id,
    name: groupWrapper.displayName,
    picture: () => h(GroupPicture, { groupWrapper, size: 40 }),
    // The dialog never tells whether something was changed.
    edit: () => ZvModalService.showGroupSettings({ groupWrapper, calledFromAppAdminRealm: true }).then(() => true),
  })),
  kind(
    Object.values(formSections),
    service.checkInWhichFormTemplatesIsUserGroupActive,
    ({ formTemplate, formDisplayName }) => ({
      id: formTemplate.id,
      name: formDisplayName,
      icon: formIcons[formTemplate.type],
      section: formSections[formTemplate.type],
      edit: () => ZvModalService.showAddOrEditFormTemplate({ formTemplate }),
    }),
  ),
  kind(
    ['common.label.calendars'],
    service.checkInWhichCalendarsIsUserGroupActive,
    ({ calendar, calendarDisplayName }) => ({
      id: calendar.id,
      name: calendarDisplayName,
      icon: mdiCalendarMonthOutline,
      edit: () => ZvModalService.showAddOrEditCalendar({ calendar }),
    }),
  ),
  kind(['common.label.maps'], service.checkInWhichMapsIsUserGroupActive, ({ map, mapDisplayName }) => ({
    id: map.id,
    name: mapDisplayName,
    icon: mdiMapOutline,
    edit: () => ZvModalService.showAddOrEditMap({ map }),
  })),
  kind(['common.label.quick-links'], service.checkInWhichLinksIsUserGroupActive, ({ link, linkDisplayName }) => ({
    id: link.id,
    name: linkDisplayName,
    icon: mdiLinkVariant,
    edit: () => ZvModalService.showAddOrEditLink({ link }),
  })),
  kind(
    ['common.label.document-dispatch'],
    service.checkInWhichDispatchDefinitionsIsUserGroupActive,
    (documentDispatchDefinition) => ({
      id: documentDispatchDefinition.id,
      name: nameOf(documentDispatchDefinition.title),
      icon: mdiTrayArrowUp,
      edit: () => ZvModalService.showAddOrEditDocumentDispatchDefinition({ documentDispatchDefinition }),
    }),
  ),
]

/** Opens the editor of a usage: what is saved there can take the user group out. */
export const editUsage = ({ edit }: Usage) =>
  openDialog(edit(), 'UsagesOfUserGroupController: Close the modal of an editor with error')
