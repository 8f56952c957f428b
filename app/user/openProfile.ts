import type { Id } from '@/shell/records'
import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'

/** Shows who somebody is. Resolves when the profile has closed. */
export const openProfile = (userId: Id, { hideStartChatButton = false } = {}) =>
  openDialog(ZvModalService.showUserProfile({ userId, hideStartChatButton }), 'Error opening a profile')
