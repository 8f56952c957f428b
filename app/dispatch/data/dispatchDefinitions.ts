import type { Id } from '@/shell/records'
import { sameSession, watchSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { singleFlight } from '@/shell/singleFlight'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { DocumentDispatchDefinition, DocumentDispatchDefinitionWrapper, NewDispatchDefinition } from './Dispatch'
import { dispatchStore } from './dispatchStore'
import { DocumentDispatchDataService as data } from './DocumentDispatchDataService'

const loads = singleFlight(async (isOver) => {
  const load = dispatchStore.hasAny() ? 'refreshing' : 'loading'
  dispatchStore.setState(`document_dispatch_definitions_${load}`)
  try {
    dispatchStore.take(await sameSession(data.loadDocumentDispatchDefinitions()))
    dispatchStore.setState('document_dispatch_definitions_loaded')
  } catch (error) {
    if (isOver()) throw error
    reportFailure(error, 'DocumentDispatchCacheService: Error loading documentDispatchDefinitions')
    dispatchStore.setState(`document_dispatch_definitions_${load}_error`)
    throw error
  }
})

/** A failure is reported where it happens, and the loading state shows it. */
const refresh = async () => {
  if (UserService.signedIn()) await loads.joinNext().catch(() => undefined)
}

/** Waits for a load when it isn't held: links also come right after the sign-in. Nothing when there is no such kind. */
async function findDocumentDispatchDefinition(id: Id) {
  const held = dispatchStore.find(id)
  if (held || !UserService.signedIn()) return held
  await loads.join()
  return dispatchStore.find(id)
}

/** The screens show it at once; it goes back when the server refuses. */
async function markDocumentDispatchDefinitionAsFavorite({
  documentDispatchDefinition,
}: DocumentDispatchDefinitionWrapper) {
  const { id, favorite: before } = documentDispatchDefinition
  const isOver = watchSession()
  const show = (favorite: boolean) => {
    const held = dispatchStore.find(id)
    if (held) held.documentDispatchDefinition.favorite = favorite
    dispatchStore.changed()
  }
  show(!before)
  try {
    dispatchStore.merge(await sameSession(data.markDocumentDispatchDefinitionAsFavorite(id, !before)))
    if (loads.isRunning()) void refresh() // its answer can be older
  } catch (error) {
    if (isOver()) return
    show(before)
    const text = 'DocumentDispatchCacheService: Error marking documentDispatchDefinition as favorite'
    reportFailure(error, text, { tell: true })
  }
}

/** Who changes something is told of a failure. */
async function change<T>(what: string, request: () => Promise<T>) {
  try {
    return await sameSession(request())
  } catch (error) {
    reportFailure(error, `DocumentDispatchCacheService: Error ${what}`, { tell: true })
    throw error
  }
}

async function loadDocumentDispatchDefinitionsForAdminRealm() {
  try {
    return await data.loadDocumentDispatchDefinitionsForAdminRealm()
  } catch (error) {
    reportFailure(error, 'DocumentDispatchCacheService: Error loading documentDispatchDefinitions')
    throw error
  }
}

async function createDocumentDispatchDefinition(definition: NewDispatchDefinition) {
  await change('creating documentDispatchDefinition', async () => {
    const position = (await data.loadDocumentDispatchDefinitionsForAdminRealm()).length + 1
    return data.createDocumentDispatchDefinition({ ...definition, position })
  })
  await refresh()
}

async function updateDocumentDispatchDefinition(definition: DocumentDispatchDefinition) {
  await change('updating documentDispatchDefinition', () => data.updateDocumentDispatchDefinition(definition))
  await refresh()
}

/** Takes the kinds in their new order. */
async function reorderDocumentDispatchDefinitions(definitions: DocumentDispatchDefinition[]) {
  const orders = definitions.map(({ id }, index) => ({ dispatchDefinitionId: id, position: index + 1 }))
  await change('reordering documentDispatchDefinitions', () => data.reorderDocumentDispatchDefinitions(orders))
  await refresh()
}

async function deleteDocumentDispatchDefinition({ id }: DocumentDispatchDefinition) {
  await change('deleting documentDispatchDefinition', () => data.deleteDocumentDispatchDefinition(id))
  dispatchStore.drop(id) // its page must not find it any more
  const left = await loadDocumentDispatchDefinitionsForAdminRealm()
  if (left.length) await reorderDocumentDispatchDefinitions(left.toSorted((a, b) => a.position - b.position))
}

export const dispatchDefinitions = {
  refresh,
  forget: () => loads.forget(),
  forUsers: { findDocumentDispatchDefinition, markDocumentDispatchDefinitionAsFavorite },
  forAdministrators: {
    loadDocumentDispatchDefinitionsForAdminRealm,
    createDocumentDispatchDefinition,
    updateDocumentDispatchDefinition,
    deleteDocumentDispatchDefinition,
    reorderDocumentDispatchDefinitions,
  },
}
