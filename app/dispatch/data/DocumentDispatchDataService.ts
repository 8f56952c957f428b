import { BaseUrl } from '@/shell/config'
import { http } from '@/shell/http/http'
import { sendNew, sendOnce } from '@/shell/http/sendNew'
import type { PlaceOf } from '@/shell/orderOf'
import type { Id } from '@/shell/records'
import type {
  DocumentDispatchDefinition,
  DocumentDispatchMapping,
  DocumentDispatchMappingEntry,
  NewDispatchMapping,
} from './Dispatch'

/** Ids also come from addresses: each stays one segment of the path. */
const url = (...path: string[]) => `${BaseUrl.flow}dispatch/${path.map(encodeURIComponent).join('/')}`

const get = async <T>(...path: string[]) => (await http.get<T>(url(...path))).data
const post = async <T>(body: unknown, ...path: string[]) => (await http.post<T>(url(...path), body)).data
const put = async <T>(body: unknown, ...path: string[]) => (await http.put<T>(url(...path), body)).data

const loadBatches = (definitionId: Id) => get<DocumentDispatchMapping[]>('definition', definitionId, 'mapping')
const updateBatch = (batch: DocumentDispatchMapping) => put<DocumentDispatchMapping>(batch, 'mapping', batch.id)

/** The calls for personal documents: their kinds, batches and files. */
export const DocumentDispatchDataService = {
  loadDocumentDispatchDefinitions: () => get<DocumentDispatchDefinition[]>('definition'),
  markDocumentDispatchDefinitionAsFavorite: (definitionId: Id, favorite: boolean) =>
    put<DocumentDispatchDefinition>({ favorite }, 'definition', definitionId, 'favorite'),

  loadDocumentDispatchMappings: loadBatches,
  createDocumentDispatchMapping(mapping: NewDispatchMapping) {
    // Those of earlier months can have the same texts, but files as well.
    const empty = async () => (await loadBatches(mapping.dispatchDefinitionId)).filter(({ stats }) => !stats.totalCount)
    return sendOnce(mapping, empty, (made) =>
      made ? updateBatch({ ...made, ...mapping }) : post<DocumentDispatchMapping>(mapping, 'mapping'),
    )
  },
  updateDocumentDispatchMapping: updateBatch,
  deleteDocumentDispatchMapping: (mappingId: Id) => http.delete(url('mapping', mappingId)),
  loadDocumentDispatchMappingEntries: async (mappingId: Id) =>
    (await get<{ entries: DocumentDispatchMappingEntry[] }>('mapping', mappingId)).entries,
  deleteDocumentDispatchMappingEntry: (mappingId: Id, entryId: Id) =>
    http.delete(url('mapping', mappingId, 'entry', entryId)),
  deliverDocumentDispatchMappingEntries: (dispatchMappingId: Id) =>
    http.put(url('mapping', 'delivery'), { dispatchMappingId }, { zvSetsOff: true }),

  // For administrators.
  loadDocumentDispatchDefinitionsForAdminRealm: () => get<DocumentDispatchDefinition[]>('definition', 'admin'),
  createDocumentDispatchDefinition: (definition: Omit<DocumentDispatchDefinition, 'id'>) =>
    sendNew<DocumentDispatchDefinition>(url('definition'), definition),
  updateDocumentDispatchDefinition: (definition: DocumentDispatchDefinition) =>
    put<DocumentDispatchDefinition>(definition, 'definition', definition.id),
  deleteDocumentDispatchDefinition: async (definitionId: Id) =>
    void (await http.delete(url('definition', definitionId))),
  reorderDocumentDispatchDefinitions: (dispatchDefinitionOrders: PlaceOf<'dispatchDefinitionId'>[]) =>
    put<unknown>({ dispatchDefinitionOrders }, 'definition', 'order'),
}
