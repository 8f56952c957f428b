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
export type EditDefinitionResult =
  | 'document_dispatch_definition_updated_or_created'
  | 'document_dispatch_definition_deleted'

export const dialogs = {
  showAddOrEditDocumentDispatchMapping: fromBottom<EditBatchParameters, EditBatchResult>(
    () => import('./edit/EditBatch.vue'),
  ),
  showAddOrEditDocumentDispatchDefinition: fromBottom<EditDefinitionParameters, EditDefinitionResult>(
    () => import('./edit/EditDefinition.vue'),
  ),
}
