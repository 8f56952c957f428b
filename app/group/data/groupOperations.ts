import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import type { Id } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'
import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import type { Group } from '../Group'
import { GroupDataService, type NewGroup } from './GroupDataService'
import { mergeGroup } from './groupDerivation'
import { groupLoading } from './groupLoading'

function tellNotCreated() {
  void NotificationFactory.error(
    t('group.notification.body.create_group_error'),
    t('group.notification.title.create_group_error'),
  )
}

/** Creates the record on the server. Fails when it can't, and has told the user then. */
async function createRecord(group: NewGroup): Promise<Group> {
  let created: Group
  try {
    created = await sameSession(GroupDataService.create(group))
  } catch (error) {
    zvRemoteLogger.error('GroupCacheService: Error creating group', error)
    if (!ServerErrorService.handleError(error)) tellNotCreated()
    throw error
  }
  if (created.id) return created
  zvRemoteLogger.error('GroupCacheService: Created group has no id: ', created)
  tellNotCreated()
  throw new Error('group_has_no_id')
}

/** Gives the chat of the signed-in user with one other person; the server knows whether there is one already. */
async function startDirectMessage(userId: Id) {
  if (userId === UserService.getUserId()) {
    const text = 'GroupCacheService: Navigate to rapid group of the user himself is not possible.'
    zvRemoteLogger.error(text)
    throw new Error(text)
  }
  appEvents.send('close-all-modals')
  const begun = Date.now()
  const chat = await createRecord({ rapid: true, name: '', ownerRestriction: { userIds: [userId] } })
  const wrapper = mergeGroup(chat, { replace: true, begun })
  void groupLoading.reloadList(true)
  return wrapper
}

/** Changes of groups on the server, and here with its answer. */
export const groupOperations = { startDirectMessage }
