import type { Subject } from '@/shell/Subject'

const PREPARES_CHAT = 2000

/** From here people mostly go into a chat, whose code comes while nobody waits for it. */
function dashboard() {
  const prepare = () => Promise.all([import('@/group/Group.vue'), import('@/chat/Messages.vue')])
  setTimeout(() => prepare().catch(() => undefined), PREPARES_CHAT) // the visit tries again
  return import('./dashboard/Dashboard.vue')
}

const plainFrame = () => import('./placeholder/PlainFrame.vue')

export const home: Subject = {
  screens: {
    home: () => import('./Home.vue'),
    public: plainFrame,
    'app-admin': plainFrame,
    'home.main.dashboard': dashboard,
    404: () => import('./placeholder/NotFound.vue'),
  },
  menu: { favorites: () => import('./sidemenu/FavoriteSection.vue') },
}
