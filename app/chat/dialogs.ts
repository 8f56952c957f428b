import type { Id } from '@/shell/records'
import { fromBottom, fromRight } from '@/ui/modal/ZvModalService'

export interface ShowMessagesParameters {
  groupId: Id
  messageId: Id
  /** Offers the way into the chat, for those who come from elsewhere. */
  showJumpToGroupButton: boolean
  /** Opens again where they come from, when they go back from the chat. */
  comeBack?(): unknown
}

export const dialogs = {
  showImportantMessageDialog: fromRight<{ groupId: Id }, File>(
    () => import('./important-message/ImportantMessage.vue'),
    {
      narrow: 'byDefault',
    },
  ),
  /** A message among its neighbours. */
  showMessages: fromBottom<ShowMessagesParameters, 'navigate_to_group'>(() => import('./around/ShowMessages.vue')),
}
