/*
 * Keeps the state and the actions of an administrators' list of document kinds. Loading fills the
 * list, then starts one count of people per kind and hands the list to the sorting service. A
 * changed order is saved first and then loaded again, as is the list after a dialog that gave a
 * result, so what is shown comes from the cache service each time.
 */
import { nextTick, reactive, ref } from 'vue'
import { NavigationService } from '@/navigation/NavigationService'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { useViewEvents } from '@/shell/viewEvents'
import { SortableService } from '@/ui/directives/SortableService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { openDialog } from '@/ui/modal/openDialog'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { UserCacheService } from '@/user/data/UserCacheService'
import type { DocumentDispatchDefinition } from '../data/Dispatch'
import { DocumentDispatchCacheService } from '../data/DocumentDispatchCacheService'

export const LIST = 'sortable-items-document-dispatch-definition'

/** All kinds of personal documents, for administrators. */
export function useDefinitionAdmin() {
  const definitions = ref<DocumentDispatchDefinition[]>([])
  const loadingState = ref('document_dispatch_definitions_loading')
  /** How many people may send a kind; "?" when they can't be counted. */
  const userCounts = reactive<Record<Id, number | '?'>>({})

  async function countUsers({ id, ownerRestriction }: DocumentDispatchDefinition) {
    try {
      // Stored by id, not by place in the list, so a count that arrives after a reorder still
      // belongs to its kind.
      userCounts[id] = (await UserCacheService.loadUserVisibility(ownerRestriction)).length
    } catch (error) {
      reportFailure(error, 'DocumentDispatchAdminController: Error loading user visibility')
      userCounts[id] = '?'
    }
  }

  async function load() {
    loadingState.value = 'document_dispatch_definitions_loading'
    try {
      definitions.value = await DocumentDispatchCacheService.loadDocumentDispatchDefinitionsForAdminRealm()
      loadingState.value = 'document_dispatch_definitions_loaded'
    } catch {
      loadingState.value = 'document_dispatch_definitions_loading_error' // the cache has reported it
      // The definitions of an earlier load stay in place; only the loading state tells of the
      // failure.
      return
    }
    // Not awaited, so slow counts don't hold up the sorting; a failed one ends as "?" without
    // touching the others.
    for (const definition of definitions.value) void countUsers(definition)
    // A getter, because each load puts a new array into the ref and one passed directly would be
    // outdated.
    await SortableService.initSortableListWithHandle(LIST, 'zv-handle', saveOrder, () => definitions.value)
  }
  useViewEvents({ entered: () => ZvUpdateService.afterStartup('document-dispatch-admin-controller', load, true) })

  async function saveOrder() {
    const { reorderDocumentDispatchDefinitions: reorder } = DocumentDispatchCacheService
    // Both outcomes end normally, so the load below also runs after a failed save and replaces the
    // unsaved order.
    await withSpinner(() => reorder(definitions.value)).then(
      () => NotificationFactory.success(),
      () => undefined, // the user has been told
    )
    await load()
  }

  async function moveBy(from: number, step: -1 | 1, handle: HTMLElement) {
    const to = from + step
    if (to < 0 || to >= definitions.value.length) return
    // The inner splice runs first: with A, B, C, from 0 and step 1 it takes out A, and the outer
    // one inserts it at 1, giving B, A, C.
    definitions.value.splice(to, 0, ...definitions.value.splice(from, 1))
    await saveOrder()
    // The save has loaded the list anew; Vue must have updated the page before the focus can stay.
    await nextTick()
    handle.focus() // a moved element loses it
  }

  async function edit(documentDispatchDefinition?: DocumentDispatchDefinition) {
    const result = await openDialog(
      ZvModalService.showAddOrEditDocumentDispatchDefinition({
        documentDispatchDefinition,
        modalId: 'modal-add-or-edit-document-definition',
      }),
      'DocumentDispatchAdminController: Close add-or-edit-document-dispatch-definition modal with error',
    )
    if (result) await load()
  }

  /** Only senders have the page of a kind. */
  function show({ id }: DocumentDispatchDefinition) {
    if (!DocumentDispatchCacheService.getCachedDocumentDispatchDefinition(id)) {
      const name = 'no_read_permission'
      return void NotificationFactory.error(
        t(`common.notification.body.${name}`),
        t(`common.notification.title.${name}`),
      )
    }
    NavigationService.navigateToDocumentDispatchDefinition(id)
    NavigationService.broadcastAppAdminConsoleOpenedOrClosed()
  }

  return { definitions, loadingState, userCounts, load, moveBy, edit, show }
}
