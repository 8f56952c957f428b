import { navigationHistory } from '@/navigation/navigationHistory'
import { NavigationService } from '@/navigation/NavigationService'
import type { Id } from '@/shell/records'

const LIST = 'app-admin.main.user-import'
const step = (number: 1 | 2 | 3) => `${LIST}-step-${number}`
const paramsOf = (importId?: Id): Record<string, string> => (importId ? { importId } : {})

/** The steps of an import are one place in the app's history: "back" leads to the list, where the draft waits. */
export const importMoves = {
  enter: (number: 1 | 2, importId?: Id) => NavigationService.navigateInAppAdminRealm(step(number), paramsOf(importId)),
  toStep: (number: 1 | 2 | 3, importId?: Id) => NavigationService.navigate(step(number), paramsOf(importId)),
  toList() {
    for (const number of [1, 2] as const) navigationHistory.remove(step(number))
    NavigationService.navigateInAppAdminRealm(LIST)
  },
}
