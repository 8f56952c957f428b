import { fromBottom } from '@/ui/modal/ZvModalService'

export const dialogs = {
  /** Searches the whole app, at once when there is a text. */
  showFullTextSearch: fromBottom<{ text?: string }>(() => import('./FullTextSearch.vue')),
}
