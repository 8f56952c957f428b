import { recordCalls } from '@/content/recordCalls'
import { BaseUrl } from '@/shell/config'
import { get, post, put } from '@/shell/http/answers'
import { http } from '@/shell/http/http'
import { sendOnce } from '@/shell/http/sendNew'
import type { Id } from '@/shell/records'
import type {
  DocumentDispatchDefinition,
  DocumentDispatchMapping,
  DocumentDispatchMappingEntry,
  NewDispatchMapping,
} from './Dispatch'

/** Ids also come from addresses: each stays one segment of the path. */
const url = (...path: string[]) => `${BaseUrl.flow}dispatch/${path.map(encodeURIComponent).join('/')}`

const loadBatches = async (definitionId: Id) =>
  get<DocumentDispatchMapping[]>(url('definition', definitionId, 'mapping'))
const updateBatch = async (batch: DocumentDispatchMapping) =>
  put<DocumentDispatchMapping>(url('mapping', batch.id), batch)

/** The calls for the kinds of personal documents. */
export const DispatchDefinitionDataService = {
  ...recordCalls<DocumentDispatchDefinition>('dispatch/definition', 'flow'),
  loadPublic: async () => [],
}

/** The calls for the batches of personal documents, and their files. */
export const DocumentDispatchDataService = {
  loadDocumentDispatchMappings: loadBatches,
  createDocumentDispatchMapping(mapping: NewDispatchMapping) {
    // Those of earlier months can have the same texts, but files as well.
    const empty = async () => (await loadBatches(mapping.dispatchDefinitionId)).filter(({ stats }) => !stats.totalCount)
    return sendOnce(mapping, empty, async (made) =>
      made ? updateBatch({ ...made, ...mapping }) : post<DocumentDispatchMapping>(url('mapping'), mapping),
    )
  },
  updateDocumentDispatchMapping: updateBatch,
  deleteDocumentDispatchMapping: (mappingId: Id) => http.delete(url('mapping', mappingId)),
  loadDocumentDispatchMappingEntries: async (mappingId: Id) =>
    (await get<{ entries: DocumentDispatchMappingEntry[] }>(url('mapping', mappingId))).entries,
  deleteDocumentDispatchMappingEntry: (mappingId: Id, entryId: Id) =>
    http.delete(url('mapping', mappingId, 'entry', entryId)),
  deliverDocumentDispatchMappingEntries: (dispatchMappingId: Id) =>
    http.put(url('mapping', 'delivery'), { dispatchMappingId }, { zvSetsOff: true }),
}
