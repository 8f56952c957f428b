import { coming } from '@/ui/modal/ZvModalService'
import type { GroupWrapper } from './GroupWrapper'

export const dialogs = {
  /** Gives the group that the chat has become. */
  showConvertChatIntoGroup: coming<{ groupWrapper: GroupWrapper }, GroupWrapper>(),
}

type Rows = typeof dialogs
declare module '@/ui/modal/ZvModalService' {
  interface Dialogs extends Rows {}
}
