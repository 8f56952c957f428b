import { createRouter, createWebHashHistory, isNavigationFailure, NavigationFailureType } from 'vue-router'

/** The app's one router. `app/routes` fills in the states, the rules for addresses and the guard. */
export const router = createRouter({ history: createWebHashHistory(), routes: [] })

/** Hears when somebody is on the way to another screen, and when they are there: at the last one that they wanted. */
export function watchWay(tell: (isOnTheWay: boolean) => void) {
  router.beforeEach(() => tell(true))
  router.afterEach((_to, _from, failure) => {
    if (!isNavigationFailure(failure, NavigationFailureType.cancelled)) tell(false)
  })
  router.onError(() => tell(false))
}
