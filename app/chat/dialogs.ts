import type { Id } from '@/shell/records'
import { coming, fromRight } from '@/ui/modal/ZvModalService'

export const dialogs = {
  showImportantMessageDialog: fromRight<{ groupId: Id }, File>(
    () => import('./important-message/ImportantMessage.vue'),
    {
      narrow: 'byDefault',
    },
  ),
  /** A message among its neighbours. */
  showMessages: coming<{ groupId: Id; messageId: Id; showJumpToGroupButton: boolean }>(),
}

type Rows = typeof dialogs
declare module '@/ui/modal/ZvModalService' {
  interface Dialogs extends Rows {}
}
