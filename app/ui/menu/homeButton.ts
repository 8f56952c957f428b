import { shallowReactive } from 'vue'

const hiddenBy = shallowReactive(new Set<string>())

/** The floating home button shows while none of those who need its place hides it. */
export const homeButton = {
  hide: (owner: string) => void hiddenBy.add(owner),
  show: (owner: string) => void hiddenBy.delete(owner),
  isHidden: () => hiddenBy.size > 0,
}
