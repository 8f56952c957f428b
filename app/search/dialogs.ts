import { fromBottom } from '@/ui/modal/ZvModalService'
import type { KeptSearch } from './FullTextSearchController'

export const dialogs = {
  /** Searches the whole app, at once when there is a text; or goes on with a search that has led elsewhere. */
  showFullTextSearch: fromBottom<{ text?: string; kept?: KeptSearch }>(() => import('./FullTextSearch.vue')),
}
