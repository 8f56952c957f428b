import type { RouteLocationNormalized } from 'vue-router'
import { appEvents } from '@/shell/events'

/** Runs on the way into a frame of the signed-in app: dialogs of the screens before must not cover it. */
export function enterHome(_to: RouteLocationNormalized, from: RouteLocationNormalized) {
  // On the way between the console and the rest of the app somebody may still be writing: dialogs ask first then.
  const asks = from.matched.some(({ beforeEnter }) => beforeEnter === enterHome)
  appEvents.send('close-all-modals', { asks })
  return true
}
