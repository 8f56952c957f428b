import { mdiAccountMultipleOutline } from '@quasar/extras/mdi-v7'
import type { Id, Restriction } from '@/shell/records'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { nameOf } from '@/user/custom-fields/customFields'
import { UserCacheService } from '@/user/data/UserCacheService'
import { kind, usageKinds, type ShownKind, type Usage } from '../groups/usageKinds'

const userGroups = kind(
  ['app-admin-sidemenu.link.label.user-groups'],
  UserCacheService.loadUserGroupsForAdminRealm,
  () => [],
  ZvModalService.showAddOrEditUserGroup,
  (userGroup) => ({
    name: nameOf(userGroup.title),
    icon: mdiAccountMultipleOutline,
    // A rule brings others by itself.
    keepers: userGroup.userVisibility ? [] : [{ userIds: userGroup.additionalUserIds }],
    parameters: { userGroup },
  }),
)

async function isGone(userId: Id) {
  const user = await UserCacheService.getUser(userId)
  return typeof user !== 'string' && (user.smallProfile.deleted || !user.smallProfile.enabled)
}

/** Whether they, by id or address, hold a role in which nobody else can act. User groups are taken to have others. */
async function areAlone(leavers: Set<Id>, { userIds = [], userGroupIds = [], emails = [] }: Partial<Restriction>) {
  const addresses = emails.map((address) => address.toLowerCase())
  const others = userIds.filter((id) => !leavers.has(id))
  const isNamed = others.length < userIds.length || addresses.length > 0
  if (!isNamed || userGroupIds.length || !addresses.every((address) => leavers.has(address))) return false
  await UserCacheService.preloadUsers(others)
  return (await Promise.all(others.map(isGone))).every(Boolean)
}

async function keptOnlyBy(leavers: Set<Id>, usages: Usage[]) {
  const answers = await Promise.all(
    usages.map(async ({ keepers = [] }) => {
      const alone = await Promise.all(keepers.map((people) => areAlone(leavers, people)))
      return alone.includes(true)
    }),
  )
  return usages.filter((_, at) => answers[at])
}

/** What nobody but these people looks after. What can't be loaded is left out: it keeps nobody from going on. */
export async function findOnlyTheirs(userIds: Id[]): Promise<ShownKind[]> {
  await UserCacheService.preloadUsers(userIds)
  const addresses = userIds.flatMap((id) => UserCacheService.findKnownUser(id)?.user.username?.toLowerCase() ?? [])
  const leavers = new Set([...userIds, ...addresses])
  return Promise.all(
    [...usageKinds, userGroups].map(async ({ sections, find: findAll }) => {
      const find = async () => keptOnlyBy(leavers, await findAll())
      return { sections, find, found: await find().catch(() => []) } // logged where it was loaded
    }),
  )
}
