import { showActions, type SheetAction } from '../modal/showActions'
import { t } from '@/shell/languages/texts'

interface Entry {
  displayName: string
  favorite: boolean
  /** Makes it a favourite or takes it off; tells the user itself when that fails. */
  toggleFavorite(): Promise<unknown>
  actions?: (SheetAction | false)[]
}

/** What can be done with an entry of a list, beside the button that was tapped. */
export function showFavoriteSheet({ displayName, favorite, toggleFavorite, actions = [] }: Entry, event: Event) {
  const mark: SheetAction = {
    text: t(favorite ? 'common.label.remove_from_favorites' : 'common.label.mark_as_favorite'),
    icon: favorite ? 'noFavorite' : 'favorites',
    run: () => toggleFavorite().catch(() => undefined),
  }
  void showActions(displayName, [mark, ...actions], event)
}
