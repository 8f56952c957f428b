import { toRaw } from 'vue'
import { ImageUrlService } from '@/tenant/ImageUrlService'
import type { Ms } from '@/shell/records'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { UserCacheService } from '@/user/data/UserCacheService'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { watchSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { shortName } from '@/ui/utilities/shortened'
import type { Group } from '../Group'
import type { GroupWrapper } from '../GroupWrapper'
import { loadChatMembers } from './chatMembers'
import { chatFieldsOf } from './chatNames'
import { colorsOf, getAllMemberUserGroupIdsFlatted, getAllMemberUserIdsFlatted, initRestrictions } from './groupRules'
import * as groupStore from './groupStore'
import type { Reading } from './groupStore'

const NAME_RETRY = 15_000

interface Derivation {
  /** When the request for the record left. */
  begun?: Ms
  /** The record is the one that the wrapper was derived from before: what others have told about it still holds. */
  unchanged?: boolean
  withoutImage?: boolean
}

/** Clears the fields of a chat, since it can have become a group. */
const withoutChat: Partial<GroupWrapper> = {
  displayNameWithSuffixYourself: undefined,
  otherPersonUserId: undefined,
  rapidGroupAvatarImageUrls: undefined,
  rapidGroupMemberCount: undefined,
  oneToOneAndMemberDeactivated: false,
}

/** Computes what the screens show of a group from its record. Names of users follow when these are there. */
export function deriveWrapper(wrapper: GroupWrapper, { begun, unchanged, withoutImage }: Derivation = {}) {
  const { group } = wrapper
  if (!group.rapid) Object.assign(wrapper, { ...withoutChat, displayName: shortName(group.name) })
  if (begun) wrapper.beginLoading = begun
  wrapper.isCurrentUserGroupOwner = UserService.isGroupOwner(group.id)
  wrapper.isCurrentUserGroupAuthor = UserService.isGroupAuthor(group.id)
  Object.assign(wrapper, colorsOf(group, TenantConfigurationService.getTenantProperties()))
  if (!withoutImage) wrapper.groupSmallSquareImageUrl = ImageUrlService.groupSmallSquare(group.id, group.lastModified)
  if (!unchanged) {
    if (group.rapid) void nameChat(wrapper)
    void nameCreator(wrapper)
    groupStore.changed()
  }
}

export async function nameCreator(wrapper: GroupWrapper) {
  const { createdBy } = wrapper.group
  if (!createdBy) return
  const creator = await UserCacheService.getUser(createdBy).catch(() => undefined)
  if (!creator || typeof creator === 'string' || creator.userLoadingError) return
  const { deleted, userDisplayName } = creator.smallProfile
  wrapper.createdByUserDisplayName = deleted ? undefined : userDisplayName
  groupStore.changed()
}

/**
 * Names a new chat by people who are known here: who opens it from a profile has the name before the server has
 * answered.
 */
function nameByKnown(chat: Group): Partial<GroupWrapper> | undefined {
  const members = [...new Set(getAllMemberUserIdsFlatted(chat))].map(UserCacheService.findKnownUser)
  if (getAllMemberUserGroupIdsFlatted(chat).length || !members.every((member) => member !== undefined)) return undefined
  const people = members.map(({ user, smallProfile }) => ({ userId: user.id, smallProfile }))
  // The members are still to be asked for.
  return { ...chatFieldsOf(people, UserService.getUserId()), rapidGroupMemberCount: undefined }
}

const hasMembers = (wrapper: GroupWrapper) => wrapper.rapidGroupMemberCount !== undefined

async function nameChat(wrapper: GroupWrapper, mayRetry = true) {
  const hasLeft = watchSession()
  const chat = toRaw(wrapper.group)
  // A newer record asks for its members itself.
  const isOutdated = () => hasLeft() || chat !== toRaw(wrapper.group)
  if (!wrapper.displayName) Object.assign(wrapper, nameByKnown(chat) ?? { displayName: t('common.text.loading') })
  try {
    const members = await loadChatMembers(chat)
    if (!isOutdated()) Object.assign(wrapper, chatFieldsOf(members, UserService.getUserId()))
  } catch (error) {
    if (isOutdated()) return
    zvRemoteLogger.error('GroupCacheService: Error loading user visibility', error)
    wrapper.rapidGroupLoadingError = true
    if (hasMembers(wrapper)) return // an older name stays
    wrapper.displayName = t('common.label.loading_error')
    if (mayRetry) setTimeout(() => isOutdated() || void nameChat(wrapper, false), NAME_RETRY)
  } finally {
    groupStore.changed()
  }
}

interface Merge {
  /** Takes the record over also when it seems to be the same. */
  replace?: boolean
  /**
   * For changes of a group, which isn't always the user's own, or no longer when the answer comes: gives a wrapper that the
   * cache doesn't keep then.
   */
  doNotAdd?: boolean
  /** Given by those who know whether the user's list has the group. */
  isHidden?: boolean
  begun?: Ms
  /** Given when the record was only read; the answer to a change is newer than all reads. */
  reading?: Reading
}

/** Puts a record from the server into the group's one object. */
export function mergeGroup(group: Group, { replace, doNotAdd, isHidden, reading, begun = reading?.begun }: Merge = {}) {
  initRestrictions(group)
  groupStore.noteChange(group.id, reading)
  const held = groupStore.find(group.id)
  const wrapper = held ?? groupStore.createWrapper(group)
  if (!held && !doNotAdd) groupStore.add(wrapper)
  if (isHidden !== undefined && isHidden !== Boolean(wrapper.isHidden)) {
    wrapper.isHidden = isHidden
    groupStore.changed()
  }

  const isSame = held && !replace && held.group.lastModified === group.lastModified
  if (!isSame) wrapper.group = group
  // The members of a chat that has none yet are still to be asked for, perhaps since the app was closed too early.
  const lacksName = wrapper.group.rapid && (wrapper.rapidGroupLoadingError || !hasMembers(wrapper))
  deriveWrapper(wrapper, { begun, unchanged: isSame && !lacksName })
  return wrapper
}

/** For the groups of the admin console. */
export function initGroupForAppAdminRealm(group: Group) {
  initRestrictions(group)
  const wrapper = groupStore.createWrapper(group)
  deriveWrapper(wrapper)
  return wrapper
}
