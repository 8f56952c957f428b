/*
 * Sets up the one shared cache for the kinds of personal documents. The general ordered cache
 * brings the behaviour; the functions given here wrap a record with its display name, take both
 * out again and send a new order. The batch calls reload this same cache when the server finds
 * something missing.
 */
import { orderOf } from '@/shell/orderOf'
import { nameOf } from '@/user/custom-fields/customFields'
import { orderedCache } from '@/content/orderedCache'
import { openId } from '@/navigation/places'
import type { DocumentDispatchDefinition, DocumentDispatchDefinitionWrapper } from './Dispatch'
import { DispatchDefinitionDataService as data } from './DocumentDispatchDataService'

export const definitionCache = orderedCache<DocumentDispatchDefinition, DocumentDispatchDefinitionWrapper>({
  name: 'documentDispatchDefinitions',
  key: 'dispatchMetaData',
  calls: data,
  // The name is stored beside the record as plain text, so it doesn't follow a later change of the
  // title by itself.
  wrap: (definition) => ({
    documentDispatchDefinition: definition,
    documentDispatchDefinitionDisplayName: nameOf(definition.title),
  }),
  recordOf: ({ documentDispatchDefinition }) => documentDispatchDefinition,
  displayNameOf: ({ documentDispatchDefinitionDisplayName }) => documentDispatchDefinitionDisplayName,
  part: 'dispatch',
  isOpen: (id) => openId('documentDispatchDefinition') === id,
  sendOrder: (definitions) => data.reorder({ dispatchDefinitionOrders: orderOf('dispatchDefinitionId', definitions) }),
})
