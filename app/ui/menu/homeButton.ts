import { shallowReactive } from 'vue'
import { useOnShow } from '../blocks/useOnShow'
import { createPanelHeights } from '../screen/panelHeights'

const hiddenBy = shallowReactive(new Set<string>())
const { usePanel, highest: lift } = createPanelHeights()
/** The main actions of screens that stand beside the home button. */
const companions = shallowReactive(new Set<object>())

/** The floating home button shows while none of those who need its place hides it. */
export const homeButton = {
  hide: (owner: string) => void hiddenBy.add(owner),
  show: (owner: string) => void hiddenBy.delete(owner),
  isHidden: () => hiddenBy.size > 0,
  lift,
  /** Something more important floats beside the button. */
  isQuiet: () => companions.size > 0 || lift() > 0,
}

/** For a screen's main action that floats beside the home button. */
export function useQuietHomeButton() {
  const action = {}
  useOnShow(
    () => void companions.add(action),
    () => void companions.delete(action),
  )
}

/** For a panel at the lower end of a screen: the home button stays above it. */
export const useHomeButtonAbove = usePanel
