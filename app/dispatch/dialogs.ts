import { fromBottom } from '@/ui/modal/ZvModalService'
import type {
  DocumentDispatchDefinition,
  DocumentDispatchDefinitionWrapper,
  DocumentDispatchMapping,
} from './data/Dispatch'

export interface EditBatchParameters {
  dispatchDefinitionWrapper: DocumentDispatchDefinitionWrapper
  /** Absent for a new batch. */
  documentDispatchMapping?: DocumentDispatchMapping
}
/** The batch as it is stored; the text after it was deleted. */
export type EditBatchResult = DocumentDispatchMapping | 'document_dispatch_definition_deleted'

export interface EditDefinitionParameters {
  /** Absent for a new kind. */
  documentDispatchDefinition?: DocumentDispatchDefinition
}

export const dialogs = {
  showAddOrEditDocumentDispatchMapping: fromBottom<EditBatchParameters, EditBatchResult>(
    () => import('./edit/EditBatch.vue'),
  ),
  showAddOrEditDocumentDispatchDefinition: fromBottom<EditDefinitionParameters, true>(
    () => import('./edit/EditDefinition.vue'),
  ),
}
