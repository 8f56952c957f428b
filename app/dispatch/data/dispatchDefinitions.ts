import { orderOf } from '@/shell/orderOf'
import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { nameOf } from '@/user/custom-fields/customFields'
import { recordCache } from '@/content/recordCache'
import { openDefinitionId } from '../menu/openDefinition'
import type { DocumentDispatchDefinition, DocumentDispatchDefinitionWrapper, NewDispatchDefinition } from './Dispatch'
import { DocumentDispatchDataService as data } from './DocumentDispatchDataService'

const cache = recordCache<DocumentDispatchDefinition, DocumentDispatchDefinitionWrapper>({
  name: 'documentDispatchDefinitions',
  key: 'dispatchMetaData',
  calls: {
    load: data.loadDocumentDispatchDefinitions,
    loadPublic: async () => [],
    loadAll: data.loadDocumentDispatchDefinitionsForAdminRealm,
    create: data.createDocumentDispatchDefinition,
    update: data.updateDocumentDispatchDefinition,
    remove: data.deleteDocumentDispatchDefinition,
    markAsFavorite: data.markDocumentDispatchDefinitionAsFavorite,
  },
  wrap: (definition) => ({
    documentDispatchDefinition: definition,
    documentDispatchDefinitionDisplayName: nameOf(definition.title),
  }),
  recordOf: ({ documentDispatchDefinition }) => documentDispatchDefinition,
  displayNameOf: ({ documentDispatchDefinitionDisplayName }) => documentDispatchDefinitionDisplayName,
  part: 'dispatch',
  isOpen: (id) => openDefinitionId() === id,
})

const inOrder = <T extends { position: number }>(a: T, b: T) => a.position - b.position

/** The kinds for menus, in their order. */
const getCachedDocumentDispatchDefinitions = () =>
  cache.list().toSorted((a, b) => inOrder(a.documentDispatchDefinition, b.documentDispatchDefinition))

/**
 * Gives a kind; nothing when there is no such one. Waits for a load when it isn't held: links also come right after the
 * sign-in.
 */
async function findDocumentDispatchDefinition(id: Id) {
  if (!cache.find(id) && UserService.signedIn()) await cache.refresh()
  return cache.find(id)
}

const loadDocumentDispatchDefinitionsForAdminRealm = async (tell = false) =>
  (await cache.loadAll(tell)).toSorted(inOrder)

/** Creates a kind, as the last one. */
async function createDocumentDispatchDefinition(definition: NewDispatchDefinition) {
  const others = await loadDocumentDispatchDefinitionsForAdminRealm(true)
  return cache.create({ ...definition, favorite: false, position: others.length + 1 })
}

/** Gives the kinds the order of the list. */
function reorderDocumentDispatchDefinitions(definitions: DocumentDispatchDefinition[]) {
  const orders = orderOf('dispatchDefinitionId', definitions)
  return cache.write(data.reorderDocumentDispatchDefinitions(orders), 'reordering them')
}

async function deleteDocumentDispatchDefinition({ id }: Pick<DocumentDispatchDefinition, 'id'>) {
  await cache.remove(id)
  // It is deleted all the same, also when the others can't be numbered anew.
  await loadDocumentDispatchDefinitionsForAdminRealm()
    .then(reorderDocumentDispatchDefinitions)
    .catch(() => undefined)
}

/** The kinds of personal documents. */
export const dispatchDefinitions = {
  start: cache.start,
  clearCache: cache.clearCache,
  reload: cache.reload,
  operations: {
    getCachedDocumentDispatchDefinitions,
    /** For `listState`. */
    getDefinitionsLoadingState: cache.loadingState,
    getCachedDocumentDispatchDefinition: cache.find,
    findDocumentDispatchDefinition,
    /** Loads the kinds anew. Whoever may no longer send the open one is led home. */
    refreshDocumentDispatchDefinitions: cache.reload,
    markDocumentDispatchDefinitionAsFavorite: cache.markAsFavorite,

    /* For administrators: */
    loadDocumentDispatchDefinitionsForAdminRealm,
    createDocumentDispatchDefinition,
    updateDocumentDispatchDefinition: cache.update,
    deleteDocumentDispatchDefinition,
    reorderDocumentDispatchDefinitions,
  },
}
