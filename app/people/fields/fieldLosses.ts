import { DocumentDispatchCacheService } from '@/dispatch/data/DocumentDispatchCacheService'
import type { MapView } from '@/place/data/Map'
import { MapCacheService } from '@/place/data/MapCacheService'
import { quoted } from '@/shell/languages/quoted'
import { t } from '@/shell/languages/texts'
import type { Id, Multilingual } from '@/shell/records'
import { AppSystemService } from '@/tenant/AppSystemService'
import type { MultiSelectAttribute, UserProfileCustomField } from '@/tenant/TenantProperties'
import { withSpinner } from '@/ui/modal/withSpinner'
import { nameOf } from '@/user/custom-fields/customFields'
import type { UserGroup } from '@/user/data/User'
import { UserCacheService } from '@/user/data/UserCacheService'
import { UserDataService } from '@/user/data/UserDataService'

/** More than any organisation has. */
const EVERYBODY = 1_000_000

/** A name with how many people lose it; nothing when nobody does. */
const lost = (names: Multilingual, people: number) => (people ? [`${quoted(nameOf(names))} (${people})`] : [])
const each = async <T>(records: T[], lostOf: (record: T) => Promise<string[]>) =>
  (await Promise.all(records.map(lostOf))).flat()

/** Who is in a user group by its rule, but not when that has only these options of a field left. */
async function leaving({ userVisibility, additionalUserIds }: UserGroup, slot: string, left: Id[]) {
  const { loadUserReach } = UserDataService
  // Without any option the rule fits nobody, and not everybody.
  const staying = left.length ? await loadUserReach({ ...userVisibility, [slot]: left }) : []
  const kept = new Set([...staying, ...(additionalUserIds ?? [])])
  return (await loadUserReach(userVisibility)).filter((id) => !kept.has(id))
}

const quotedNames = (all: Multilingual[]) => all.map((names) => quoted(nameOf(names)))

/** Whether maps know by this field alone where people are. */
const isOnlyPlace = ({ customFieldId, type, enabled }: UserProfileCustomField) =>
  type === 'longitude-latitude' &&
  enabled &&
  !AppSystemService.getUserProfileCustomFields().some(
    (other) => other.type === type && other.enabled && other.customFieldId !== customFieldId,
  )

/** Maps that no longer show where users are, or in which colour, and documents that don't find their users any more. */
async function lossesOutsideOfProfiles(field: UserProfileCustomField, deleted?: Id[]) {
  const isNamedBy = (record: { customFieldId?: string }) => record.customFieldId === String(field.customFieldId)
  const losesColor = (map: MapView) =>
    isNamedBy(map) && map.types.some(({ multiSelectAttributeId: id }) => id && (deleted?.includes(id) ?? true))
  const maps = (await MapCacheService.loadAll()).filter((map) => map.userLocationEnabled)
  const dispatches = await DocumentDispatchCacheService.loadAll()
  return {
    users_leave_maps: isOnlyPlace(field) ? quotedNames(maps.map(({ names }) => names)) : [],
    users_lose_color: quotedNames(maps.filter(losesColor).map(({ names }) => names)),
    files_find_nobody: deleted ? [] : quotedNames(dispatches.filter(isNamedBy).map(({ title }) => title)),
  }
}

/**
 * Tells who loses what with a profile field, or with some of its options: values, the places in user groups that came by
 * them, the role of a superior, other fields, and what finds or shows users by it. Fails when that can't be found out.
 */
async function lossesWith(field: UserProfileCustomField, deleted?: Id[]) {
  const { customFieldId, multiSelectAttributes } = field
  const slot = `custom${customFieldId}`
  const isGone = (id: Id) => deleted?.includes(id) ?? true
  const options = multiSelectAttributes?.filter((option) => isGone(option.multiSelectAttributeId)) ?? []

  const lostValue = async ({ names, multiSelectAttributeId: id }: MultiSelectAttribute) =>
    lost(names, (await UserDataService.loadUserReach({ [slot]: [id] })).length)
  /**
   * Some who hold the value can have lost the role, or have held it before it gave one. A search by role would leave out
   * administrators who are superiors, too.
   */
  async function lostRole({ names, multiSelectAttributeId: id }: MultiSelectAttribute) {
    const { allUsersFromServer: holders } = await UserCacheService.searchAdvancedForUsers(EVERYBODY, { [slot]: id })
    return lost(names, holders.filter(({ user }) => user.superior).length)
  }
  async function lostGroup(group: UserGroup) {
    const chosen = group.userVisibility?.[slot] ?? []
    const left = chosen.filter((id) => !isGone(id))
    return left.length < chosen.length ? lost(group.title, (await leaving(group, slot, left)).length) : []
  }
  const groups = await UserCacheService.loadUserGroupsForAdminRealm()
  const losses = {
    values_disappear: deleted ? await each(options, lostValue) : [],
    users_leave_user_groups: await each(groups, lostGroup),
    users_lose_role: await each(
      options.filter((option) => option.executeFunctionSetRoleSuperior),
      lostRole,
    ),
    fields_disappear: quotedNames(
      AppSystemService.getUserProfileCustomFields()
        .filter(({ visibility }) => visibility?.[customFieldId]?.some(isGone))
        .map(({ names }) => names),
    ),
    ...(await lossesOutsideOfProfiles(field, deleted)),
  }
  const kinds = Object.keys(losses) as (keyof typeof losses)[]
  return kinds
    .filter((kind) => losses[kind].length)
    .map((kind) => t(`add-or-edit-custom-field.popup.body.${kind}`, { names: losses[kind].join(', ') }))
}

/** The question before a change, followed by what people lose with it. */
export const withLosses = async (question: string, ...losses: Parameters<typeof lossesWith>) =>
  [question, ...(await withSpinner(() => lossesWith(...losses)))].join('\n\n')
