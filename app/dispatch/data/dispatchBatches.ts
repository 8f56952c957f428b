/** The batches of personal documents, and the files in them. */
import type { Id } from '@/shell/records'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { TextKey } from '@/shell/languages/texts'
import { unlessDone } from '@/shell/http/unlessDone'
import { unlessGone } from '@/shell/http/unlessGone'
import { sameSession } from '@/shell/session/sameSession'
import { reportFailure } from '@/ui/modal/reportFailure'
import { saveMerged } from '@/ui/modal/saveMerged'
import { NOTHING_WRITTEN, tellImpossible } from '@/ui/modal/tellIfImpossible'
import type { DocumentDispatchMapping, DocumentDispatchMappingEntry, NewDispatchMapping } from './Dispatch'
import { definitionCache } from './dispatchDefinitions'
import { DocumentDispatchDataService as data } from './DocumentDispatchDataService'
import { heldBatches as lists } from './heldBatches'

/**
 * Waits for an answer. Changes tell the user of a failure by themselves; whoever loads shows it on the screen. Not found can
 * also mean that the user may not send this kind any more: the new list of kinds leads its readers home. It is loaded now,
 * while the editor is still saving: later the way home would ask there whether to drop the changes.
 */
async function ask<T>(request: Promise<T>, what: string, tell = false, reasonKey?: TextKey) {
  try {
    return await sameSession(request)
  } catch (error) {
    const isGone = ServerErrorService.notFound(error)
    if (isGone) await definitionCache.reload()
    if (isGone && tell) tellImpossible(reasonKey)
    else reportFailure(error, `DocumentDispatchCacheService: Error ${what}`, { tell })
    throw error
  }
}

export async function loadDocumentDispatchMappings(definitionId: Id) {
  const list = await ask(data.loadDocumentDispatchMappings(definitionId), 'loading document dispatch mappings')
  lists.set(definitionId, list)
  return list
}

/** Gives a batch; nothing when there is none with this id. */
export async function getOrLoadCachedDispatchMapping(definitionId: Id, mappingId: Id) {
  const isIt = ({ id }: DocumentDispatchMapping) => id === mappingId
  return lists.get(definitionId)?.find(isIt) ?? (await loadDocumentDispatchMappings(definitionId)).find(isIt)
}

/** Takes over a batch that was saved: who comes back to it finds it as it is now. */
async function take(request: Promise<DocumentDispatchMapping>, what: string) {
  const mapping = await ask(request, `${what} documentDispatchMapping`, true)
  const others = lists.get(mapping.dispatchDefinitionId)?.filter(({ id }) => id !== mapping.id) ?? []
  lists.set(mapping.dispatchDefinitionId, [mapping, ...others])
  return mapping
}

export const updateDocumentDispatchMapping = (edited: DocumentDispatchMapping, before: DocumentDispatchMapping) =>
  saveMerged({
    before,
    edited,
    async load() {
      const list = data.loadDocumentDispatchMappings(edited.dispatchDefinitionId)
      return (await ask(list, 'loading the newest batch', true)).find(({ id }) => id === edited.id)
    },
    send: (merged) => take(data.updateDocumentDispatchMapping(merged), 'updating'),
  })

export async function deleteDocumentDispatchMapping({ id, dispatchDefinitionId }: DocumentDispatchMapping) {
  const deletion = unlessGone(data.deleteDocumentDispatchMapping(id), () =>
    data.loadDocumentDispatchMappings(dispatchDefinitionId),
  )
  await ask(deletion, 'deleting documentDispatchMapping', true, NOTHING_WRITTEN)
  lists.delete(dispatchDefinitionId)
}

export async function deleteDocumentDispatchMappingEntry(
  { id }: Pick<DocumentDispatchMapping, 'id'>,
  entry: Pick<DocumentDispatchMappingEntry, 'id'>,
) {
  const deletion = unlessGone(data.deleteDocumentDispatchMappingEntry(id, entry.id), () =>
    data.loadDocumentDispatchMappingEntries(id),
  )
  await ask(deletion, 'deleting documentDispatchMappingEntry', true, NOTHING_WRITTEN)
}

export async function deliverDocumentDispatchMappingEntries({ id }: Pick<DocumentDispatchMapping, 'id'>) {
  const isDone = async () => (await data.loadDocumentDispatchMappingEntries(id)).every(({ state }) => state !== 'NEW')
  const delivery = unlessDone(data.deliverDocumentDispatchMappingEntries(id), isDone)
  await ask(delivery, 'delivering entries', true, NOTHING_WRITTEN)
}

export const createDocumentDispatchMapping = (mapping: NewDispatchMapping) =>
  take(data.createDocumentDispatchMapping(mapping), 'creating')
export const loadDocumentDispatchMappingEntries = (mappingId: Id) =>
  ask(data.loadDocumentDispatchMappingEntries(mappingId), 'loading documentDispatchMappingEntry')
