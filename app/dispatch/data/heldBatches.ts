import type { Id } from '@/shell/records'
import type { DocumentDispatchMapping } from './Dispatch'

/** The batches as they were last loaded, by their kind. */
export const heldBatches = new Map<Id, DocumentDispatchMapping[]>()
