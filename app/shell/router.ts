import { createRouter, createWebHashHistory } from 'vue-router'

/** The app's one router. `app/routes` fills in the states, the rules for addresses and the guard. */
export const router = createRouter({ history: createWebHashHistory(), routes: [] })

/** The state belongs to a part of the app that a later version brings. */
export const isComing = (state: string) =>
  router.hasRoute(state) && Boolean(router.resolve({ name: state }).meta.isComing)
