import { loadRouteLocation } from 'vue-router'
import { router } from '@/shell/router'

/**
 * Loads the code of the home screen. Whoever signs in waits for that in the dialog: the visitors' page below it would offer
 * to sign in once more.
 */
export async function loadHome() {
  try {
    await loadRouteLocation(router.resolve({ name: 'home.main.dashboard' }))
  } catch {
    // The way there needs it again, and tells the user.
  }
}
