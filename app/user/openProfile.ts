import type { Id } from '@/shell/records'
import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'

/** Shows who somebody is. Resolves when the profile has closed. A failure is logged under the name of the `caller`. */
export const openProfile = (userId: Id, { hideStartChatButton = false, caller = 'openProfile' } = {}) =>
  openDialog(
    ZvModalService.showUserProfile({ userId, hideStartChatButton }),
    `${caller}: Close userprofile modal with error`,
  )
