import { coming } from '@/ui/modal/ZvModalService'
import type { QuickLink } from './data/Link'

export const dialogs = {
  showAddOrEditLink: coming<{ link?: QuickLink }, string>(),
}

type Rows = typeof dialogs
declare module '@/ui/modal/ZvModalService' {
  interface Dialogs extends Rows {}
}
