import type { Subject } from '@/shell/Subject'

/** The console's frame and what belongs to no other subject. */
export const admin: Subject = {
  screens: {
    'app-admin': () => import('./Admin.vue'),
    'app-admin.main.configuration': () => import('./configuration/GeneralConfiguration.vue'),
    'app-admin.main.configuration-design': () => import('./configuration/design/DesignConfiguration.vue'),
    'app-admin.main.configuration-legal': () => import('./configuration/legal/LegalTexts.vue'),
    'app-admin.main.active-directory': () => import('./configuration/sign-in/CompanySignIn.vue'),
    'app-admin.main.dashboard': () => import('./dashboard/AdminDashboard.vue'),
    'app-admin.main.managed-groups': () => import('./groups/ManagedGroupsAdmin.vue'),
  },
}
