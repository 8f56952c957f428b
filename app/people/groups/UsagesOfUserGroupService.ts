import { CalendarCacheService } from '@/calendar/data/CalendarCacheService'
import { ChannelCacheService } from '@/channel/data/ChannelCacheService'
import { byName } from '@/content/byName'
import { DocumentDispatchCacheService } from '@/dispatch/data/DocumentDispatchCacheService'
import type { FormTemplate } from '@/form/data/Form'
import { FormCacheService } from '@/form/data/FormCacheService'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { LinkCacheService } from '@/link/data/LinkCacheService'
import { MapCacheService } from '@/place/data/MapCacheService'
import type { Id, Restriction } from '@/shell/records'
import { nameOf } from '@/user/custom-fields/customFields'

type Restrictions = (Partial<Restriction> | null | undefined)[]
interface WithRoles {
  readerRestriction: Restriction
  authorRestriction: Restriction
  ownerRestriction: Restriction
}

const rolesOf = (record: WithRoles) => [record.readerRestriction, record.authorRestriction, record.ownerRestriction]

/** The restrictions of a form: who sees and starts it, and who can be one of its recipients. */
const stepsOf = ({ selectRestriction, startRestriction, recipients }: FormTemplate) => [
  selectRestriction,
  startRestriction,
  ...Object.values(recipients ?? {}).flatMap((lists) => (lists ?? []).map(({ restriction }) => restriction)),
]

/** Gives the records that name a user group, or all of them. Fails when they can't be loaded. */
const check =
  <T, Wrapper>(load: () => Promise<T[]>, restrictionsOf: (record: T) => Restrictions, wrap: (record: T) => Wrapper) =>
  async (userGroupId?: Id) => {
    const isNamed = (record: T) =>
      !userGroupId || restrictionsOf(record).some((restriction) => restriction?.userGroupIds?.includes(userGroupId))
    return (await load()).filter(isNamed).map(wrap)
  }

const byPosition = <T extends { position: number }>(records: T[]) => records.toSorted((a, b) => a.position - b.position)

const checks = {
  checkInWhichChannelsIsUserGroupActive: check(
    async () => byPosition(await ChannelCacheService.loadChannelsForAdminRealm()),
    rolesOf,
    ChannelCacheService.initChannelForAppAdminRealm,
  ),
  checkInWhichCalendarsIsUserGroupActive: check(CalendarCacheService.loadAll, rolesOf, CalendarCacheService.wrap),
  checkInWhichMapsIsUserGroupActive: check(MapCacheService.loadAll, rolesOf, MapCacheService.wrap),
  checkInWhichLinksIsUserGroupActive: check(
    async () => byName(await LinkCacheService.loadAll(), ({ names }) => nameOf(names)),
    ({ readerRestriction }) => [readerRestriction],
    LinkCacheService.wrap,
  ),
  checkInWhichGroupsIsUserGroupActive: check(
    async () => byName(await GroupCacheService.loadGroupsForAdminRealm(), ({ name }) => name),
    rolesOf,
    GroupCacheService.initGroupForAppAdminRealm,
  ),
  checkInWhichFormTemplatesIsUserGroupActive: check(
    FormCacheService.loadFormTemplatesForAdminRealm,
    stepsOf,
    FormCacheService.initFormTemplateWrapperForAppAdminArea,
  ),
  checkInWhichDispatchDefinitionsIsUserGroupActive: check(
    DocumentDispatchCacheService.loadDocumentDispatchDefinitionsForAdminRealm,
    ({ ownerRestriction }) => [ownerRestriction],
    (definition) => definition,
  ),
}

/** Everything of the organisation that names a user group: one list for each of the checks, in their order. */
const checkAll = (userGroupId: Id) => Promise.all(Object.values(checks).map((find) => find(userGroupId)))

/** Finds what a user group is used for. It asks the server each time. */
export const UsagesOfUserGroupService = { ...checks, checkAll }
