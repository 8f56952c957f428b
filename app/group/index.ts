/*
 * Describes the group area to the shell as one record of screens, dialogs and services, in which a
 * screen's code is imported only when its function is called.
 */
import type { Subject } from '@/shell/Subject'
import { GroupCacheService } from './data/GroupCacheService'
import { dialogs } from './dialogs'
import { GroupNavigationService } from './GroupNavigationService'

export const group: Subject = {
  screens: {
    'home.main.group': () => import('./Group.vue'),
    'home.main.group.gallery': () => import('./gallery/Gallery.vue'),
    'home.main.group.documents': () => import('./documents/Documents.vue'),
    'home.main.group.members': () => import('./members/Members.vue'),
  },
  dialogs,
  services: [GroupCacheService, GroupNavigationService],
  // Imported here, side by side, and not at the top, so that loading this record doesn't pull in
  // their code.
  async servicesWhenSignedIn() {
    const [{ GalleryCacheService }, { groupNews }] = await Promise.all([
      import('./gallery/GalleryCacheService'),
      import('./news'),
    ])
    return [GalleryCacheService, groupNews]
  },
  startsFirst: true,
}
