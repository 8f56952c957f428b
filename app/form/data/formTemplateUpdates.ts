/** Keeps the templates up to date, for users as for visitors. */
import { watch } from 'vue'
import { caches } from '@/shell/caches'
import { appEvents, rootEvents } from '@/shell/events'
import { UserService } from '@/shell/session/UserService'
import { VISITOR_FORM } from '@/shell/storage/keys'
import { sessionSecrets } from '@/shell/storage/secrets'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import * as formAssignments from './formAssignments'
import { templateCache } from './formTemplates'
import { pastForms } from './pastForms'

const INTERVAL = 90_000
/** In milliseconds: the load waits for the other tasks that the same moment starts. */
const INTERVAL_DELAY = 4000

const { reload } = templateCache

function resetForms() {
  formAssignments.reset()
  pastForms.reset()
}

export function clearCache() {
  resetForms()
  return templateCache.clearCache()
}

let isStarted = false
export function start() {
  if (isStarted) return
  isStarted = true
  templateCache.start()
  watch(templateCache.loadingState, (state) => {
    if (state === 'form_templates_loaded' && UserService.signedIn()) void formAssignments.refreshAnew()
  })
  watch(
    () => templateCache.list().map(({ formTemplate }) => formTemplate.id),
    (ids, before) => void (ids.some((id) => !before.includes(id)) && appEvents.send('refresh-badges')),
  )
  ZvUpdateService.onSignInAndSignOut('forms', undefined, resetForms)
  ZvUpdateService.onInterval(
    'form-templates',
    () =>
      ZvUpdateService.callWithDelayAndLowPrio('form_templates_load_form_templates_interval', INTERVAL_DELAY, reload),
    INTERVAL,
  )
  rootEvents.on('user:signin', () => sessionSecrets.remove(VISITOR_FORM)) // the next visitor here can be somebody else
  appEvents.on('form-template:new', reload)
  appEvents.on('badges:loaded', formAssignments.markNews)
  appEvents.on('form_probably_already_sent', reload) // a second one may not be allowed
  caches.FormCacheService = { clearCache }
}
