import * as navigationHistory from '@/navigation/navigationHistory'
import { NavigationService } from '@/navigation/NavigationService'
import type { Id } from '@/shell/records'
import { router } from '@/shell/router'

const LIST = 'app-admin.main.user-import'
const step = (number: 1 | 2 | 3) => `${LIST}-step-${number}`
const paramsOf = (importId?: Id): Record<string, string> => (importId ? { importId } : {})

/** Whether the user is still at the imports: answers that come later move nobody. */
const isOnScreen = () => String(router.currentRoute.value.name).startsWith(LIST)

/** The steps of an import are one place in the app's history: "back" leads to the list, where the draft waits. */
export const importMoves = {
  enter: (number: 1 | 2, importId?: Id) => NavigationService.navigateInAppAdminRealm(step(number), paramsOf(importId)),
  /** Not from the list: whoever has gone back to it while a file was sent finds the draft there. */
  toStep(number: 1 | 2 | 3, importId?: Id) {
    const current = String(router.currentRoute.value.name)
    if (!isOnScreen() || current === LIST) return
    navigationHistory.dropCurrent(current)
    NavigationService.navigateInAppAdminRealm(step(number), paramsOf(importId))
  },
  toList() {
    for (const number of [1, 2, 3] as const) navigationHistory.remove(step(number))
    if (isOnScreen()) NavigationService.navigateInAppAdminRealm(LIST)
  },
}
