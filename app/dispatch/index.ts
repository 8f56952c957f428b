/*
 * Tells the shell which screens, dialogs, menu parts and services this subject has. Views and
 * services stand behind dynamic imports, so their code loads when it is first asked for.
 */
import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'

export const dispatch: Subject = {
  screens: {
    'app-admin.main.document-dispatch': () => import('./admin/DispatchAdmin.vue'),
    'home.main.my-documents': () => import('./my-documents/MyDocuments.vue'),
    'home.main.dispatch-definition': () => import('./definition/DispatchDefinition.vue'),
    'home.main.deliver-dispatch-mapping': () => import('./delivery/DeliverBatch.vue'),
  },
  dialogs,
  menu: { myDocuments: () => import('./menu/DocumentSection.vue') },
  favorites: { myDocuments: () => import('./menu/DispatchDefinitionList.vue') },
  async servicesWhenSignedIn() {
    // Both modules load side by side; the result keeps the order written here.
    const [{ DocumentDispatchCacheService }, { dispatchNews }] = await Promise.all([
      import('./data/DocumentDispatchCacheService'),
      import('./news'),
    ])
    return [DocumentDispatchCacheService, dispatchNews]
  },
}
