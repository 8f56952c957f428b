import { caches } from '@/shell/caches'
import { appEvents, rootEvents } from '@/shell/events'
import { ZvTaskPoolService } from '@/shell/update/ZvTaskPoolService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { hasReader, reader } from '@/content/readers'
import { formAssignments } from './formAssignments'
import { formTemplates } from './formTemplates'
import { formTemplateStore } from './formTemplateStore'
import { pastForms } from './pastForms'

const INTERVAL = 90_000
/** In milliseconds: the load waits for the other tasks that the same moment starts. */
const INTERVAL_DELAY = 4000
const FIRST_REFRESH = 12_000

const TASK = 'form_templates_load_form_templates'

/** A failure is reported where it happens, and the loading state shows it. */
const refresh = async () => {
  if (hasReader()) await formTemplates.refresh().catch(() => undefined)
}

function clearCache() {
  formAssignments.reset()
  pastForms.reset()
  formTemplates.reset()
  return refresh()
}

/** Signed-out start screens call this at each entry: what visitors have already stays. */
const signedOut = () => formTemplateStore.reader() === reader() || clearCache()

let isStarted = false
function start() {
  if (isStarted) return
  isStarted = true
  const restored = formTemplateStore.restore()
  ZvUpdateService.onStartup('form-templates', () =>
    restored ? ZvUpdateService.callWithDelayAndLowPrio(TASK, FIRST_REFRESH, refresh) : refresh(),
  )
  ZvUpdateService.onSignInAndSignOut(
    'form-templates',
    () => ZvTaskPoolService.runWithHighPrio(`${TASK}_after_signin`, refresh),
    signedOut,
  )
  rootEvents.on('user:signin', formTemplates.dropOthers) // the loading itself begins a moment later
  ZvUpdateService.onInterval(
    'form-templates',
    () => ZvUpdateService.callWithDelayAndLowPrio(`${TASK}_interval`, INTERVAL_DELAY, refresh),
    INTERVAL,
  )
  ZvUpdateService.onChangedLanguage('form-templates', formTemplateStore.translate)
  for (const event of [
    'userprofile:changed-own-userprofile',
    'tenant-properties:updated',
    'form-template:new',
    'form_probably_already_sent', // a second one may not be allowed
    'menu:refresh',
  ] as const)
    appEvents.on(event, refresh)
  caches.FormCacheService = { clearCache }
}

/** Keeps the templates up to date, for users as for visitors. */
export const formTemplateUpdates = { start, clearCache }
