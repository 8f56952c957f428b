/*
 * Tells the shell what forms bring along: screens by the names of their routes, dialogs, menu
 * sections, favorites and services. Screens, sections and services are behind dynamic imports, so
 * their code is fetched when one of these functions is called.
 */
import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'

export const form: Subject = {
  screens: {
    'app-admin.main.form-templates': () => import('./admin/FormTemplatesAdmin.vue'),
    'home.main.instance-list': () => import('./page/TemplatePage.vue'),
    'public.main.form': () => import('./public/PublicForm.vue'),
    'public.main.form-confirmation': () => import('./public/FormConfirmation.vue'),
  },
  dialogs,
  menu: {
    forms: async () => (await import('./menu/sections')).forms,
    campaigns: async () => (await import('./menu/sections')).campaigns,
    surveys: async () => (await import('./menu/sections')).surveys,
  },
  favorites: { forms: () => import('./menu/FormTemplateList.vue') },
  servicesOfPublicArea: async () => [await import('./data/formTemplateUpdates')],
  async servicesWhenSignedIn() {
    // The four modules load side by side; if one of them fails, the whole call rejects and no
    // service is given.
    const [{ FormCacheService }, { formNews }, { formPhotos }, { formSending }] = await Promise.all([
      import('./data/FormCacheService'),
      import('./news'),
      import('./fill/formPhotos'),
      import('./fill/formSending'),
    ])
    return [FormCacheService, formNews, formPhotos, formSending]
  },
}
