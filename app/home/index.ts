import { BASE_CONFIG, startState } from '@/shell/config'
import { installed, type Subject } from '@/shell/Subject'

const PREPARES_NEXT = 2000

/**
 * Loads the frame, and a moment later what mostly follows: the code of a chat, and that of the way out, since signing
 * out needs no connection.
 */
function frame() {
  const chat = () => [
    import('@/group/Group.vue'),
    import('@/chat/Messages.vue'),
    import('@/document/editor/EditorSurface.vue'),
  ]
  const wayOut = () => [
    import('@/account/settings/MySpace.vue'),
    import('@/account/switch/SwitchDialog.vue'),
    ...installed.flatMap(({ screens = {} }) => ['switch', 'public', startState()].map((name) => screens[name]?.())),
  ]
  setTimeout(() => Promise.all([...chat(), ...wayOut()]).catch(() => undefined), PREPARES_NEXT) // the visit tries again
  return import('./Home.vue')
}

/** Loads the guided tours in the few builds that name a service for them. */
async function guidedTours() {
  const { userGuidanceAccountId, userGuidanceScriptUrl } = BASE_CONFIG.settings
  if (!userGuidanceAccountId || !userGuidanceScriptUrl) return []
  return [(await import('./guidance/guidedTours')).guidedTours]
}

export const home: Subject = {
  screens: {
    home: frame,
    'home.main.dashboard': () => import('./dashboard/Dashboard.vue'),
    404: () => import('./placeholder/NotFound.vue'),
  },
  menu: { favorites: () => import('./sidemenu/FavoriteSection.vue') },
  servicesWhenSignedIn: guidedTours,
}
