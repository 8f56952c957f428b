import type { TextKey } from '@/shell/languages/texts'
import { mdiCalendarMonthOutline, mdiLinkVariant, mdiMapOutline, mdiTrayArrowUp } from '@quasar/extras/mdi-v7'
import { h, type VNode } from 'vue'
import ChannelIcon from '@/channel/entry/ChannelIcon.vue'
import GroupPicture from '@/group/picture/GroupPicture.vue'
import type { GroupSettingsParameters } from '@/group/settings/GroupSettingsController'
import { formIcons } from '@/notification/formIcons'
import type { Id, Restriction } from '@/shell/records'
import type { ModalParameters } from '@/ui/modal/ModalPresenterService'
import { findNewest } from '@/ui/modal/findNewest'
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
  section?: TextKey
  /** Who looks after it, in each of its roles: with nobody there it would lie. */
  keepers?: Partial<Restriction>[]
  /** Opens its editor; resolves with something when it can have changed. */
  edit(): Promise<unknown>
}
export interface UsageKind {
  /** The titles of the kind's sections. */
  sections: TextKey[]
  /** Without a user group all that there is. */
  find(userGroupId?: Id): Promise<Usage[]>
}

/** A kind as a list shows it; `found` is there at once. */
export interface ShownKind extends Pick<UsageKind, 'sections'> {
  find(): Promise<Usage[]>
  found?: Usage[]
}

/** A usage with what its editor gets. */
type Found<Parameters> = Omit<Usage, 'edit'> & { parameters: Parameters }

export function kind<Wrapper, Parameters extends object>(
  sections: TextKey[],
  check: (userGroupId?: Id) => Promise<Wrapper[]>,
  show: (parameters: Parameters & ModalParameters) => Promise<unknown>,
  usageOf: (wrapper: Wrapper) => Found<Parameters>,
): UsageKind {
  const load = async (userGroupId?: Id) => (await check(userGroupId)).map(usageOf)
  /** Somebody else can have taken the user group out since the usages were found. */
  const renew = async (id: Id) => (await findNewest(load(), (usage) => usage.id === id)).parameters
  const withEditor = ({ parameters, ...usage }: Found<Parameters>) => ({
    ...usage,
    edit: () => show({ ...parameters, renewed: renew(usage.id) }),
  })
  return { sections, find: async (userGroupId) => (await load(userGroupId)).map(withEditor) }
}

const formSections = {
  form: 'common.label.forms',
  campaign: 'common.label.campaigns',
  survey: 'common.label.surveys',
} as const

/** What can name a user group, in the order in which it is shown. */
export const usageKinds = [
  kind(
    ['common.label.channels'],
    service.checkInWhichChannelsIsUserGroupActive,
    ZvModalService.showEditChannel,
    (channelWrapper) => ({
      id: channelWrapper.channel.id,
      name: channelWrapper.name,
      picture: () => h(ChannelIcon, { channelWrapper }),
      keepers: [channelWrapper.channel.ownerRestriction],
      parameters: { channelWrapper },
    }),
  ),
  kind(
    ['common.label.groups'],
    service.checkInWhichGroupsIsUserGroupActive,
    // The dialog never tells whether something was changed.
    (parameters: GroupSettingsParameters) => ZvModalService.showGroupSettings(parameters).then(() => true),
    (groupWrapper) => ({
      id: groupWrapper.group.id,
      name: groupWrapper.displayName,
      picture: () => h(GroupPicture, { groupWrapper, size: 40 }),
      keepers: [groupWrapper.group.ownerRestriction],
      parameters: { groupWrapper, calledFromAppAdminRealm: true },
    }),
  ),
  kind(
    Object.values(formSections),
    service.checkInWhichFormTemplatesIsUserGroupActive,
    ZvModalService.showAddOrEditFormTemplate,
    ({ formTemplate, formDisplayName }) => ({
      id: formTemplate.id,
      name: formDisplayName,
      icon: formIcons[formTemplate.type],
      section: formSections[formTemplate.type],
      keepers: (['L1', 'L2'] as const).flatMap(
        (stage) => formTemplate.recipients?.[stage]?.map(({ restriction }) => restriction) ?? [],
      ),
      parameters: { formTemplate },
    }),
  ),
  kind(
    ['common.label.calendars'],
    service.checkInWhichCalendarsIsUserGroupActive,
    ZvModalService.showAddOrEditCalendar,
    ({ calendar, calendarDisplayName }) => ({
      id: calendar.id,
      name: calendarDisplayName,
      icon: mdiCalendarMonthOutline,
      keepers: [calendar.ownerRestriction],
      parameters: { calendar },
    }),
  ),
  kind(
    ['common.label.maps'],
    service.checkInWhichMapsIsUserGroupActive,
    ZvModalService.showAddOrEditMap,
    ({ map, mapDisplayName }) => ({
      id: map.id,
      name: mapDisplayName,
      icon: mdiMapOutline,
      keepers: [map.ownerRestriction],
      parameters: { map },
    }),
  ),
  kind(
    ['common.label.quick-links'],
    service.checkInWhichLinksIsUserGroupActive,
    ZvModalService.showAddOrEditLink,
    ({ link, linkDisplayName }) => ({
      id: link.id,
      name: linkDisplayName,
      icon: mdiLinkVariant,
      parameters: { link },
    }),
  ),
  kind(
    ['common.label.document-dispatch'],
    service.checkInWhichDispatchDefinitionsIsUserGroupActive,
    ZvModalService.showAddOrEditDocumentDispatchDefinition,
    (documentDispatchDefinition) => ({
      id: documentDispatchDefinition.id,
      name: nameOf(documentDispatchDefinition.title),
      icon: mdiTrayArrowUp,
      keepers: [documentDispatchDefinition.ownerRestriction],
      parameters: { documentDispatchDefinition },
    }),
  ),
]

/** Opens the editor of a usage: what is saved there can take the user group out. */
export const editUsage = ({ edit }: Usage) =>
  openDialog(edit(), 'UsagesOfUserGroupController: Close the modal of an editor with error')
