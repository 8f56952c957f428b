import type { Subject } from '@/shell/Subject'
import { UserCacheService } from '@/user/data/UserCacheService'

const PREPARES_NEXT = 1000

/**
 * Loads the frame of the console, and a moment later the administration of people, to which administrators mostly go
 * from here.
 */
function frame() {
  setTimeout(() => {
    import('@/people/admin/UserAdministration.vue').catch(() => undefined)
    UserCacheService.getAllCachedUsers().catch(() => undefined) // thousands take a while to read
  }, PREPARES_NEXT)
  return import('./Admin.vue')
}

/** The console's frame and what belongs to no other subject. */
export const admin: Subject = {
  screens: {
    'app-admin': frame,
    'app-admin.main.configuration': () => import('./configuration/GeneralConfiguration.vue'),
    'app-admin.main.configuration-design': () => import('./configuration/design/DesignConfiguration.vue'),
    'app-admin.main.configuration-legal': () => import('./configuration/legal/LegalTexts.vue'),
    'app-admin.main.active-directory': () => import('./configuration/sign-in/CompanySignIn.vue'),
    'app-admin.main.dashboard': () => import('./dashboard/AdminDashboard.vue'),
    'app-admin.main.managed-groups': () => import('./groups/ManagedGroupsAdmin.vue'),
    'app-admin.main.statistics-collaboration': () => import('./statistics/CollaborationStatistics.vue'),
    'app-admin.main.statistics-communication': () => import('./statistics/CommunicationStatistics.vue'),
    'app-admin.main.statistics-user': () => import('./statistics/UserStatistics.vue'),
  },
}
