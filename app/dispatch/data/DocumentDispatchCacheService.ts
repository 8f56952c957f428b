import { caches } from '@/shell/caches'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { dispatchBatches } from './dispatchBatches'
import { dispatchDefinitions } from './dispatchDefinitions'

function clearCache() {
  dispatchBatches.forget()
  return dispatchDefinitions.clearCache()
}

/**
 * The kinds of personal documents that the user may send, and their batches. What begins with "get" and gives nothing to
 * wait for is live. What changes something tells the user when it fails, and fails then.
 */
export const DocumentDispatchCacheService = {
  start() {
    dispatchDefinitions.start()
    ZvUpdateService.onSignInAndSignOut('document-dispatch', undefined, dispatchBatches.forget)
    caches.DocumentDispatchCacheService = { clearCache }
  },
  clearCache,
  ...dispatchDefinitions.operations,
  ...dispatchBatches.operations,
}
