/*
 * Registers the screens and dialogs for people with the app; each screen's code is loaded only
 * when its function is called.
 */
import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'

/**
 * The names of the import steps must stay as importMoves puts them together: the list's name, then
 * "-step-" and the number.
 */
export const people: Subject = {
  screens: {
    'home.main.userdirectory': () => import('./directory/Directory.vue'),
    'app-admin.main.user-groups': () => import('./groups/UserGroups.vue'),
    'app-admin.main.user-profile-fields': () => import('./fields/ProfileFields.vue'),
    'app-admin.main.user-administration': () => import('./admin/UserAdministration.vue'),
    'app-admin.main.user-export': () => import('./export/UserExport.vue'),
    'app-admin.main.user-import': () => import('./import/UserImport.vue'),
    'app-admin.main.user-import-step-1': () => import('./import/ChooseFile.vue'),
    'app-admin.main.user-import-step-2': () => import('./import/AssignColumns.vue'),
    'app-admin.main.user-import-step-3': () => import('./import/PreviewImport.vue'),
  },
  dialogs,
  // Imported on call, so this index doesn't pull in the code for editing profiles.
  servicesWhenSignedIn: async () => [(await import('./edit/keptProfiles')).keptProfiles],
}
