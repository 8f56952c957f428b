import { shallowReactive } from 'vue'

const hiddenBy = shallowReactive(new Set<string>())
/** Main actions of screens that stand beside it. */
const companions = shallowReactive(new Set<object>())

/** The floating home button shows while none of those who need its place hides it. */
export const homeButton = {
  hide: (owner: string) => void hiddenBy.add(owner),
  show: (owner: string) => void hiddenBy.delete(owner),
  isHidden: () => hiddenBy.size > 0,
  joinedBy: (action: object) => void companions.add(action),
  leftBy: (action: object) => void companions.delete(action),
  /** Something more important floats beside it. */
  isQuiet: () => companions.size > 0,
}
