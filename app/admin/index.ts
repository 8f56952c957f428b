import type { Subject } from '@/shell/Subject'

/** The console's frame and what belongs to no other subject. */
export const admin: Subject = {
  screens: {
    'app-admin': () => import('./Admin.vue'),
    'app-admin.main.dashboard': () => import('./dashboard/AdminDashboard.vue'),
    'app-admin.main.managed-groups': () => import('./groups/ManagedGroupsAdmin.vue'),
  },
}
