import { ZvActionSheetService, type ActionSheetButton } from '../modal/ZvActionSheetService'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import './sheetIcons.css'

interface SheetAction {
  button: ActionSheetButton
  run(): unknown
}

interface Entry {
  displayName: string
  favorite: boolean
  /** Makes it a favourite or takes it off; tells the user itself when that fails. */
  toggleFavorite(): Promise<unknown>
  actions?: SheetAction[]
}

/** What can be done with an entry of a list, beside the button that was tapped. */
export function showFavoriteSheet({ displayName, favorite, toggleFavorite, actions = [] }: Entry, event: Event) {
  const mark = favorite
    ? ZvActionSheetService.addButton(t('common.label.remove_from_favorites'), 'zv-sheet-icon--no-star')
    : ZvActionSheetService.addButton(t('common.label.mark_as_favorite'), 'zv-sheet-icon--star')
  const all: SheetAction[] = [{ button: mark, run: () => toggleFavorite().catch(() => undefined) }, ...actions]
  ZvActionSheetService.show(
    {
      titleText: displayName,
      buttons: all.map(({ button }) => button),
      buttonClicked(index) {
        const action = all[index]
        if (action) void action.run()
        else zvRemoteLogger.error(`showFavoriteSheet: There is no button ${index}`)
        return true
      },
      cancelText: t('common.asbutton.cancel'),
    },
    event,
  )
}
