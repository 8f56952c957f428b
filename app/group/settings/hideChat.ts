import { reportFailure } from '@/ui/modal/reportFailure'
import { GroupCacheService } from '../data/GroupCacheService'
import type { GroupWrapper } from '../GroupWrapper'

/** Takes a chat out of the user's lists, until somebody writes in it again. */
export async function hideChat(wrapper: GroupWrapper) {
  try {
    await GroupCacheService.hideGroup(wrapper)
  } catch (error) {
    reportFailure(error, 'SettingsController: An error occurred hiding the group', { tell: true })
  }
}
