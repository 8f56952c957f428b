/*
 * Runs the page of one kind of personal documents. Entering looks for the kind first and loads its
 * batches after that, with the loading state telling the page how far it is. The dialogs use the
 * kind that was found, so they can open only once it is there. A new batch is opened at once, and
 * changed settings make the page enter again.
 */
import { computed, ref, shallowRef } from 'vue'
import { NavigationService } from '@/navigation/NavigationService'
import { t } from '@/shell/languages/texts'
import { newestOnly } from '@/shell/newestOnly'
import type { Id } from '@/shell/records'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { useViewEvents } from '@/shell/useViewEvents'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { DocumentDispatchMapping } from '../data/Dispatch'
import { DocumentDispatchCacheService } from '../data/DocumentDispatchCacheService'

const openBatch = ({ id, dispatchDefinitionId }: DocumentDispatchMapping) =>
  void NavigationService.navigate('home.main.deliver-dispatch-mapping', { dispatchDefinitionId, dispatchMappingId: id })

/** A kind of personal documents and its batches. When there is no such kind any more the page leads home. */
export function useDispatchDefinitionController(definitionId: Id) {
  // Computed, so that the page follows when the cache drops the kind or gets it anew.
  const wrapper = computed(() => DocumentDispatchCacheService.find(definitionId))
  // Shallow: the page is redrawn when the whole list is replaced, not when something inside a
  // batch changes.
  const batches = shallowRef<DocumentDispatchMapping[]>([])
  const loadingState = ref<`dispatch_mappings_${'loading' | 'loaded' | 'loading_error'}`>('dispatch_mappings_loading')

  const load = newestOnly(() => DocumentDispatchCacheService.loadDocumentDispatchMappings(definitionId))
  async function enter() {
    loadingState.value = 'dispatch_mappings_loading'
    try {
      const found = await DocumentDispatchCacheService.findOrLoad(definitionId)
      if (!found) {
        // The user may have left during the wait; a message and a jump would then disturb another
        // page.
        if (!isShown()) return
        NotificationFactory.info(t('navigation.notification.error.title.no_access_to_this_entry'))
        return NavigationService.leaveLostPlace(definitionId)
      }
      const loaded = await load()
      // Nothing comes back when a newer load has overtaken this one. That one sets the list and
      // the state.
      if (!loaded) return
      batches.value = loaded
      loadingState.value = 'dispatch_mappings_loaded'
    } catch {
      loadingState.value = 'dispatch_mappings_loading_error' // the cache has reported it
    }
  }
  const isShown = useViewEvents({
    entered: () => ZvUpdateService.afterStartup('document-dispatch-controller', enter, true),
  })

  async function createBatch() {
    const created = await openDialog(
      ZvModalService.showAddOrEditDocumentDispatchMapping({ dispatchDefinitionWrapper: wrapper.value! }),
    )
    // The dialog can also end without a batch, and only a batch has a page to open.
    if (created && typeof created === 'object') openBatch(created)
  }

  async function showSettings() {
    const result = await openDialog(
      ZvModalService.showAddOrEditDocumentDispatchDefinition({
        documentDispatchDefinition: wrapper.value!.documentDispatchDefinition,
      }),
    )
    // Entering again looks up the kind too, so the page leads away if it is no longer found.
    if (result) await enter()
  }

  return { wrapper, batches, loadingState, enter, createBatch, openBatch, showSettings }
}
