import { createRouter, createWebHashHistory } from 'vue-router'

/** The app's one router. `app/routes` fills in the states, the rules for addresses and the guard. */
export const router = createRouter({ history: createWebHashHistory(), routes: [] })
