import { shallowRef } from 'vue'

/** What a link opens over a list. Until that is done, nobody has seen what else is new in the list. */
const toCome = shallowRef<symbol>()

/** To be called on each way to a list. Call the answer once what the link leads to has opened, or has closed again. */
export function coverList(isCovered: boolean) {
  const own = (toCome.value = isCovered ? Symbol() : undefined)
  return () => void (toCome.value === own && (toCome.value = undefined))
}

export const isListCovered = () => Boolean(toCome.value)
