import { t, type TextKey } from '@/shell/languages/texts'
import { mdiCalendarMonthOutline, mdiLinkVariant, mdiMapOutline, mdiTrayArrowUp } from '@quasar/extras/mdi-v7'
import { h, type VNode } from 'vue'
import { CalendarCacheService } from '@/calendar/data/CalendarCacheService'
import { ChannelCacheService } from '@/channel/data/ChannelCacheService'
import ChannelIcon from '@/channel/entry/ChannelIcon.vue'
import { byName } from '@/content/byName'
import { DocumentDispatchCacheService } from '@/dispatch/data/DocumentDispatchCacheService'
import type { FormTemplate } from '@/form/data/Form'
import { FormCacheService } from '@/form/data/FormCacheService'
import GroupPicture from '@/group/picture/GroupPicture.vue'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { GroupSettingsParameters } from '@/group/settings/GroupSettingsController'
import { LinkCacheService } from '@/link/data/LinkCacheService'
import { formIcons } from '@/notification/formIcons'
import { MapCacheService } from '@/place/data/MapCacheService'
import { rolesOf, type Id, type Restriction } from '@/shell/records'
import type { ModalParameters } from '@/ui/modal/ModalPresenterService'
import { findNewest } from '@/ui/modal/findNewest'
import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { shortName } from '@/ui/utilities/shortened'
import { nameOf } from '@/user/custom-fields/customFields'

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
type Found<Parameters> = Omit<Usage, 'id' | 'edit'> & { parameters: Parameters }

type Restrictions = (Partial<Restriction> | null | undefined)[]

/** `restrictionsOf`: where a record can name user groups. Finding fails when the records can't be loaded. */
export function kind<T extends { id: Id }, Parameters extends object>(
  sections: TextKey[],
  load: () => Promise<T[]>,
  restrictionsOf: (record: T) => Restrictions,
  show: (parameters: Parameters & ModalParameters) => Promise<unknown>,
  usageOf: (record: T) => Found<Parameters>,
): UsageKind {
  /** Somebody else can have taken the user group out since the usages were found. */
  const renew = async (id: Id) => usageOf(await findNewest(load(), (record) => record.id === id)).parameters
  function withEditor(record: T): Usage {
    const { parameters, ...usage } = usageOf(record)
    return { ...usage, id: record.id, edit: () => show({ ...parameters, renewed: renew(record.id) }) }
  }
  return {
    sections,
    async find(userGroupId) {
      const isNamed = (record: T) =>
        !userGroupId || restrictionsOf(record).some((restriction) => restriction?.userGroupIds?.includes(userGroupId))
      return (await load()).filter(isNamed).map(withEditor)
    },
  }
}

/** The restrictions of a form: who sees and starts it, and who can be one of its recipients. */
const stepsOf = ({ selectRestriction, startRestriction, recipients }: FormTemplate) => [
  selectRestriction,
  startRestriction,
  ...Object.values(recipients ?? {}).flatMap((lists) => (lists ?? []).map(({ restriction }) => restriction)),
]

/** Who works on what comes in. Campaigns and surveys have those who send them, or see all answers; nobody misses their drafts. */
function keepersOf({ type, published, startRestriction, recipients }: FormTemplate) {
  const peopleOf = (stage: 'L1' | 'L2' | 'CONFIRM') => recipients?.[stage]?.map(({ restriction }) => restriction) ?? []
  const mailed = peopleOf('CONFIRM').map(({ emails }) => ({ emails }))
  if (type === 'form') return [...peopleOf('L1'), ...peopleOf('L2'), ...mailed]
  const people: Partial<Restriction>[] = published ? [startRestriction ?? {}, ...peopleOf('CONFIRM')] : []
  const all = (key: keyof Restriction) => people.flatMap((restriction) => restriction[key] ?? [])
  return [{ userIds: all('userIds'), userGroupIds: all('userGroupIds') }]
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
    async () => (await ChannelCacheService.loadChannelsForAdminRealm()).toSorted((a, b) => a.position - b.position),
    rolesOf,
    ZvModalService.showEditChannel,
    (channel) => {
      const channelWrapper = ChannelCacheService.initChannelForAppAdminRealm(channel)
      return {
        name: channelWrapper.name,
        picture: () => h(ChannelIcon, { channelWrapper }),
        keepers: [channel.ownerRestriction],
        parameters: { channelWrapper },
      }
    },
  ),
  kind(
    ['common.label.groups'],
    async () => byName(await GroupCacheService.loadGroupsForAdminRealm(), ({ name }) => name),
    rolesOf,
    // The dialog never tells whether something was changed.
    (parameters: GroupSettingsParameters) => ZvModalService.showGroupSettings(parameters).then(() => true),
    (group) => {
      const groupWrapper = GroupCacheService.initGroupForAppAdminRealm(group)
      return {
        name: groupWrapper.displayName,
        picture: () => h(GroupPicture, { groupWrapper, size: 40 }),
        keepers: [group.ownerRestriction],
        parameters: { groupWrapper, calledFromAppAdminRealm: true },
      }
    },
  ),
  kind(
    Object.values(formSections),
    FormCacheService.loadFormTemplatesForAdminRealm,
    stepsOf,
    ZvModalService.showAddOrEditFormTemplate,
    (formTemplate) => ({
      name: shortName(nameOf(formTemplate.title)) || t('common.label.no_title'),
      icon: formIcons[formTemplate.type],
      section: formSections[formTemplate.type],
      keepers: keepersOf(formTemplate),
      parameters: { formTemplate },
    }),
  ),
  kind(
    ['common.label.calendars'],
    CalendarCacheService.loadAll,
    rolesOf,
    ZvModalService.showAddOrEditCalendar,
    (calendar) => ({
      name: shortName(nameOf(calendar.names)),
      icon: mdiCalendarMonthOutline,
      keepers: [calendar.ownerRestriction],
      parameters: { calendar },
    }),
  ),
  kind(['common.label.maps'], MapCacheService.loadAll, rolesOf, ZvModalService.showAddOrEditMap, (map) => ({
    name: shortName(nameOf(map.names)),
    icon: mdiMapOutline,
    keepers: [map.ownerRestriction],
    parameters: { map },
  })),
  kind(
    ['common.label.quick-links'],
    async () => byName(await LinkCacheService.loadAll(), ({ names }) => nameOf(names)),
    ({ readerRestriction }) => [readerRestriction],
    ZvModalService.showAddOrEditLink,
    (link) => ({
      name: shortName(nameOf(link.names)),
      icon: mdiLinkVariant,
      parameters: { link },
    }),
  ),
  kind(
    ['common.label.document-dispatch'],
    DocumentDispatchCacheService.loadAll,
    ({ ownerRestriction }) => [ownerRestriction],
    ZvModalService.showAddOrEditDocumentDispatchDefinition,
    (documentDispatchDefinition) => ({
      name: nameOf(documentDispatchDefinition.title),
      icon: mdiTrayArrowUp,
      keepers: [documentDispatchDefinition.ownerRestriction],
      parameters: { documentDispatchDefinition },
    }),
  ),
]

/** Whether anything names a user group. */
export const isUsed = async (userGroupId: Id) =>
  (await Promise.all(usageKinds.map(({ find }) => find(userGroupId)))).some((usages) => usages.length)

/** Opens the editor of a usage: what is saved there can take the user group out. */
export const editUsage = ({ edit }: Usage) => openDialog(edit())
