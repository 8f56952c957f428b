import { orderOf } from '@/shell/orderOf'
import { nameOf } from '@/user/custom-fields/customFields'
import { orderedCache } from '@/content/orderedCache'
import { openDefinitionId } from '../menu/openDefinition'
import type { DocumentDispatchDefinition, DocumentDispatchDefinitionWrapper, NewDispatchDefinition } from './Dispatch'
import { DispatchDefinitionDataService as data } from './DocumentDispatchDataService'

export const definitionCache = orderedCache<DocumentDispatchDefinition, DocumentDispatchDefinitionWrapper>({
  name: 'documentDispatchDefinitions',
  key: 'dispatchMetaData',
  calls: data,
  wrap: (definition) => ({
    documentDispatchDefinition: definition,
    documentDispatchDefinitionDisplayName: nameOf(definition.title),
  }),
  recordOf: ({ documentDispatchDefinition }) => documentDispatchDefinition,
  displayNameOf: ({ documentDispatchDefinitionDisplayName }) => documentDispatchDefinitionDisplayName,
  part: 'dispatch',
  isOpen: (id) => openDefinitionId() === id,
  sendOrder: (definitions) => data.reorder({ dispatchDefinitionOrders: orderOf('dispatchDefinitionId', definitions) }),
})

/** The kinds of personal documents. */
export const definitionOperations = {
  getCachedDocumentDispatchDefinitions: definitionCache.list,
  /** For `listState`. */
  getDefinitionsLoadingState: definitionCache.loadingState,
  getCachedDocumentDispatchDefinition: definitionCache.find,
  findDocumentDispatchDefinition: definitionCache.findOrLoad,
  /** Loads the kinds anew. Whoever may no longer send the open one is led home. */
  refreshDocumentDispatchDefinitions: definitionCache.reload,
  markDocumentDispatchDefinitionAsFavorite: definitionCache.markAsFavorite,

  /* For administrators: */
  loadDocumentDispatchDefinitionsForAdminRealm: definitionCache.loadAll,
  createDocumentDispatchDefinition: (definition: NewDispatchDefinition) =>
    definitionCache.create({ ...definition, favorite: false }),
  updateDocumentDispatchDefinition: definitionCache.update,
  deleteDocumentDispatchDefinition: definitionCache.remove,
  reorderDocumentDispatchDefinitions: definitionCache.reorder,
}
