import type { GroupWrapper } from '@/group/GroupWrapper'
import type { Id } from '@/shell/records'
import { coming } from '@/ui/modal/ZvModalService'

export const dialogs = {
  showUserProfile: coming<{ userId: Id; hideStartChatButton?: boolean }, unknown>(),
  showGroupSettings: coming<{ groupWrapper: GroupWrapper; calledFromAppAdminRealm?: boolean }, unknown>(),
}

type Rows = typeof dialogs
declare module '@/ui/modal/ZvModalService' {
  interface Dialogs extends Rows {}
}
