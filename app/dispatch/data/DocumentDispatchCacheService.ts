import { caches } from '@/shell/caches'
import { appEvents } from '@/shell/events'
import type { Id } from '@/shell/records'
import { ZvTaskPoolService } from '@/shell/update/ZvTaskPoolService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { dispatchBatches } from './dispatchBatches'
import { dispatchDefinitions } from './dispatchDefinitions'
import { dispatchStore } from './dispatchStore'

const FIRST_REFRESH = 18_000
const KEY = 'document-dispatch'

const { refresh } = dispatchDefinitions

function reset() {
  dispatchDefinitions.forget()
  dispatchBatches.forget()
  dispatchStore.reset()
}

function clearCache() {
  reset()
  return refresh()
}

function start() {
  const restored = dispatchStore.restore()
  ZvUpdateService.onStartup(KEY, () =>
    restored
      ? ZvUpdateService.callWithDelayAndLowPrio('documentDispatchDefinitions_load_definitions', FIRST_REFRESH, refresh)
      : refresh(),
  )
  ZvUpdateService.onSignInAndSignOut(
    KEY,
    () => ZvTaskPoolService.runWithHighPrio('dispatch_load_definitions_after_signin', refresh),
    reset,
  )
  ZvUpdateService.onChangedLanguage(KEY, dispatchStore.translate)
  appEvents.on('userprofile:changed-own-userprofile', refresh)
  appEvents.on('tenant-properties:updated', refresh)
  appEvents.on('menu:refresh', refresh)
  caches.DocumentDispatchCacheService = { clearCache }
}

/** The kinds of personal documents that the user may send, and their batches. What begins with "get" is live. */
export const DocumentDispatchCacheService = {
  start,
  clearCache,

  /** In their order. */
  getCachedDocumentDispatchDefinitions: dispatchStore.visible,
  /** For `listState`. */
  getDefinitionsLoadingState: dispatchStore.state,
  getCachedDocumentDispatchDefinition: dispatchStore.find,
  existsCachedDocumentDispatchDefinition: (id: Id) => Boolean(dispatchStore.find(id)),
  ...dispatchDefinitions.forUsers,
  ...dispatchDefinitions.forAdministrators,
  ...dispatchBatches.forUsers,
}
