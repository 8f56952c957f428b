import { caches } from '@/shell/caches'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { batchOperations, forgetBatches } from './dispatchBatches'
import { definitionCache, definitionOperations } from './dispatchDefinitions'

function clearCache() {
  forgetBatches()
  return definitionCache.clearCache()
}

/**
 * The kinds of personal documents that the user may send, and their batches. What begins with "get" and gives nothing to
 * wait for is live. What changes something tells the user when it fails, and fails then.
 */
export const DocumentDispatchCacheService = {
  start() {
    definitionCache.start()
    ZvUpdateService.onSignInAndSignOut('document-dispatch', undefined, forgetBatches)
    caches.DocumentDispatchCacheService = { clearCache }
  },
  clearCache,
  ...definitionOperations,
  ...batchOperations,
}
