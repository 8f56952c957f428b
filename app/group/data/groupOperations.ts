/** Makes groups and chats. */
import type { TextKey } from '@/shell/languages/texts'
import type { DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import { UploadService } from '@/document/upload/UploadService'
import { BaseUrl } from '@/shell/config'
import { appEvents } from '@/shell/events'
import type { Id } from '@/shell/records'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { sameSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import { tellIfNotAllowed } from '../create/tellIfNotAllowed'
import type { Group } from '../Group'
import type { GroupWrapper } from '../GroupWrapper'
import { createOnce } from './createOnce'
import { GroupDataService, type NewGroup } from './GroupDataService'
import { initGroupForAppAdminRealm, mergeGroup } from './groupDerivation'
import * as groupLoading from './groupLoading'

const NOT_CREATED: [TextKey, TextKey] = [
  'group.notification.body.create_group_error',
  'group.notification.title.create_group_error',
]

/** Creates the record on the server. Fails when it can't, and has told the user then. */
async function createRecord(group: NewGroup): Promise<Group> {
  try {
    const created = await sameSession(createOnce(group))
    if (created.id) return created
  } catch (error) {
    if (!(await tellIfNotAllowed(error, group)))
      reportFailure(error, 'GroupCacheService: Error creating group', { tell: NOT_CREATED })
    throw error
  }
  const error = new Error('group_has_no_id')
  reportFailure(error, 'GroupCacheService: Created group has no id', { tell: NOT_CREATED })
  throw error
}

async function createChat(chat: NewGroup) {
  const begun = Date.now()
  const wrapper = mergeGroup(await createRecord(chat), { replace: true, isHidden: false, begun })
  void groupLoading.reloadList(true)
  return wrapper
}

/** Sends a group's picture; tells the user when that fails. True when the group has it now. */
export async function uploadGroupImage(groupId: Id, image: string | Blob, picked?: DocumentForUploadResult) {
  try {
    const url = `${BaseUrl.image}group/${encodeURIComponent(groupId)}`
    await withSpinner(() => UploadService.uploadPortrait(url, image, picked))
    return true
  } catch (error) {
    zvRemoteLogger.error('GroupCacheService: Upload image error', error)
    return false
  }
}

/**
 * Creates a group or chat. The group exists as soon as the server has the record: a picture that can't be sent or a record
 * that can't be read again is told, but fails nothing, or a second try would make a second group.
 */
export async function create(
  group: NewGroup,
  image?: string | Blob,
  picked?: DocumentForUploadResult,
): Promise<GroupWrapper> {
  if (group.rapid) return createChat(group)
  const begun = Date.now()
  let record = await createRecord(group)
  if (image && (await uploadGroupImage(record.id, image, picked)))
    record = await sameSession(GroupDataService.load(record.id)).catch((error: unknown) => {
      reportFailure(error, 'GroupCacheService: Error loading the created group')
      return record
    })
  if (!record.managed) return mergeGroup(record, { replace: true, begun })
  void groupLoading.reloadList() // administrators can have put themselves into it
  return initGroupForAppAdminRealm(record)
}

/** Gives the chat of the signed-in user with one other person; the server knows whether there is one already. */
export async function startDirectMessage(userId: Id) {
  if (userId === UserService.getUserId()) {
    const text = 'GroupCacheService: Navigate to rapid group of the user himself is not possible.'
    zvRemoteLogger.error(text)
    throw new Error(text)
  }
  appEvents.send('close-all-modals')
  return createChat({ rapid: true, name: '', ownerRestriction: { userIds: [userId] } })
}
