import { caches } from '@/shell/caches'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { whenUsed } from '@/ui/modal/whenUsed'
import { definitionCache } from './dispatchDefinitions'
import { heldBatches } from './heldBatches'

const forgetBatches = () => heldBatches.clear()

function clearCache() {
  forgetBatches()
  return definitionCache.clearCache()
}

/**
 * The kinds of personal documents that the user may send, and their batches. What changes something tells the user when it
 * fails, and fails then.
 */
export const DocumentDispatchCacheService = {
  ...definitionCache,
  start() {
    definitionCache.start()
    ZvUpdateService.onSignInAndSignOut('document-dispatch', undefined, forgetBatches)
    caches.DocumentDispatchCacheService = { clearCache }
  },
  clearCache,
  ...whenUsed(
    () => import('./dispatchBatches'),
    'loadDocumentDispatchMappings',
    'getOrLoadCachedDispatchMapping',
    'createDocumentDispatchMapping',
    'updateDocumentDispatchMapping',
    'deleteDocumentDispatchMapping',
    'loadDocumentDispatchMappingEntries',
    'deleteDocumentDispatchMappingEntry',
    'deliverDocumentDispatchMappingEntries',
  ),
}
