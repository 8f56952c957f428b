import { computed, ref, shallowRef } from 'vue'
import { ZvDocumentCacheService } from '@/document/data/ZvDocumentCacheService'
import { pickFiles } from '@/document/upload/pickFiles'
import { NavigationService } from '@/navigation/NavigationService'
import { Config } from '@/shell/config'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { quoted } from '@/shell/languages/quoted'
import { t, type KeyUnder } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { singleFlight } from '@/shell/singleFlight'
import { succeeds } from '@/shell/succeeds'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { useViewEvents } from '@/shell/useViewEvents'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { useBusy } from '@/ui/blocks/useBusy'
import { paragraphs } from '@/ui/modal/markupText'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { openDialog } from '@/ui/modal/openDialog'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { UserCacheService } from '@/user/data/UserCacheService'
import type { DocumentDispatchMapping, DocumentDispatchMappingEntry } from '../data/Dispatch'
import { DocumentDispatchCacheService } from '../data/DocumentDispatchCacheService'
import { aboveNames, addFiles, uploadInto } from './addFiles'
import { effectOf } from './deliveryQuestion'
import { rowsOf, type EntryRow } from './entryRows'
import { renamedAmong } from './renamedFiles'

const isDelivered = ({ state }: EntryRow) => state === 'DELIVERED'

/** Who gets files of the batch, as they are now: since the last time somebody can have registered, or been deactivated. */
function peopleIn(entries: DocumentDispatchMappingEntry[]) {
  const userIds = [...new Set(entries.flatMap(({ userId }) => userId ?? []))]
  return userIds.length ? UserCacheService.loadUserVisibility({ userIds, userGroupIds: [] }) : []
}

/** What leaves with the next delivery, and to whom. */
const waitingIn = (rows: EntryRow[]) =>
  rows
    .flatMap(({ id, userId, state }) => (state === 'NEW' ? `${id} ${userId}` : []))
    .toSorted()
    .join()

/** Whether people hear of their documents, at once or by the reminders of important ones. */
const isTold = ({ notification, important }: DocumentDispatchMapping) =>
  Object.values({ ...notification, important }).some(Boolean)

const name = 'document-dispatch-delivery.notification'

/** The server may leave out files, and only says so by their state. */
function tellResult(delivered: number, left: number) {
  const text = (part: KeyUnder<typeof name>, count: number) => t(`${name}.${part}`, { count })
  const title = text('title.delivered', delivered)
  if (left) void ZvPopupService.alert(title, text('body.not_delivered', left))
  else if (delivered) NotificationFactory.successWithLongShowTime(title)
  else NotificationFactory.info(title)
}

/** One batch of personal documents: its files, who gets them, and the delivery. Without the batch the page leads home. */
export function useDeliverBatchController(definitionId: Id, batchId: Id) {
  const wrapper = computed(() => DocumentDispatchCacheService.find(definitionId))
  const batch = shallowRef<DocumentDispatchMapping>()
  const rows = shallowRef<EntryRow[]>([])
  const loadingState = ref<`mapping_entries_${'loading' | 'loaded' | 'loading_error'}`>('mapping_entries_loading')

  const loads = singleFlight(async () => {
    loadingState.value = 'mapping_entries_loading'
    try {
      const [entries, batches] = await Promise.all([
        DocumentDispatchCacheService.loadDocumentDispatchMappingEntries(batchId),
        DocumentDispatchCacheService.loadDocumentDispatchMappings(definitionId), // it follows changes of its kind
        // An administrator can have protected the field that names people, or opened it.
        TenantConfigurationService.refreshTenantProperties().catch(() => undefined), // has been logged
      ])
      const people = await peopleIn(entries)
      batch.value = batches.find(({ id }) => id === batchId) ?? batch.value
      rows.value = rowsOf(entries, batch.value!, people)
      loadingState.value = 'mapping_entries_loaded'
    } catch (error) {
      loadingState.value = 'mapping_entries_loading_error' // the cache has reported it
      if (ServerErrorService.notFound(error)) showOtherBatches()
    }
  })
  /** Loads the files once more after a load that runs: what has changed before the call is in its answer. */
  const loadEntries = () => loads.joinNext()

  /** Leads to the other batches when somebody has deleted this one. When its kind is gone, the cache leads home. */
  function showOtherBatches() {
    if (isShown() && wrapper.value) NavigationService.navigateToDocumentDispatchDefinition(definitionId)
  }

  async function enter() {
    try {
      const found = await DocumentDispatchCacheService.findOrLoad(definitionId)
      batch.value = found && (await DocumentDispatchCacheService.getOrLoadCachedDispatchMapping(definitionId, batchId))
    } catch (error) {
      if (!isShown()) return
      NavigationService.navigateToHome()
      if (!ServerErrorService.notFound(error)) NotificationFactory.unexpectedError(error)
      return
    }
    if (batch.value) await loadEntries()
    else if (isShown()) NavigationService.navigateToHome()
  }
  const isShown = useViewEvents({
    entered: () => ZvUpdateService.afterStartup('document-dispatch-controller', enter, true),
  })

  const upload = computed(() => uploadInto(batchId))

  async function edit() {
    const result = await openDialog(
      ZvModalService.showAddOrEditDocumentDispatchMapping({
        dispatchDefinitionWrapper: wrapper.value!,
        documentDispatchMapping: batch.value,
      }),
    )
    if (result === 'document_dispatch_definition_deleted') showOtherBatches()
    else if (result) {
      batch.value = result
      await loadEntries() // with another marker the files find other people
    }
  }

  /** Lets the sender add files. Others may have added the same meanwhile: nobody shall get them twice. */
  async function add() {
    const picked = await pickFiles({ multipleUpload: true }, 'DeliverDispatchMappingController: Error choosing files')
    if (!picked?.length) return
    await loadEntries()
    if (!(await addFiles(batch.value!, rows.value, picked))) return
    await loadEntries()
    const renamed = await renamedAmong(rows.value, picked)
    if (!renamed.length || !isShown()) return
    const names = renamed.map(({ documentName }) => documentName)
    const isWanted = await ZvPopupService.confirmDeletion(
      t(`${name}.title.renamed`),
      aboveNames(t(`${name}.body.renamed`), names),
    )
    if (isWanted) await removeAll(renamed)
  }

  async function removeAll(unwanted: EntryRow[]) {
    const { deleteDocumentDispatchMappingEntry } = DocumentDispatchCacheService
    const removal = () => Promise.all(unwanted.map((row) => deleteDocumentDispatchMappingEntry(batch.value!, row)))
    if (await succeeds(withSpinner(removal))) NotificationFactory.success()
    await loadEntries()
  }

  /** Removes a file after a question, which tells when somebody has it: another sender can have delivered it meanwhile. */
  async function remove({ id }: EntryRow) {
    await loadEntries()
    const row = rows.value.find((each) => each.id === id)
    if (!row) return
    const values = { document: quoted(row.documentName), name: row.userName }
    const loss = isDelivered(row) ? t(`${name}.body.delete_delivered`, values) : undefined
    if (await ZvPopupService.showReallyDeleteQuestion(loss)) await removeAll([row])
  }

  /**
   * Loads the files anew. True when they would still go as the sender has been shown them: others can have added some, and
   * a number can have got another holder.
   */
  async function areAsShown() {
    await loads.settled() // the sender's own uploads come into the list by it
    const shown = waitingIn(rows.value)
    await loadEntries()
    if (loadingState.value !== 'mapping_entries_loaded') return false
    if (waitingIn(rows.value) === shown) return true
    void ZvPopupService.alert(t(`${name}.title.documents_changed`), t(`${name}.body.documents_changed`))
    return false
  }

  /** Delivers the files, after a question. */
  async function deliver() {
    if (!(await areAsShown())) return
    if (!waitingIn(rows.value)) return tellResult(0, rows.value.filter((row) => !isDelivered(row)).length)
    const notice = t(`${name}.body.${isTold(batch.value!) ? 'really_deliver' : 'really_deliver_untold'}`)
    const isWanted = await ZvPopupService.confirm(
      t(`${name}.title.really_deliver`),
      paragraphs(...effectOf(rows.value), notice),
      t('document-dispatch-delivery.button.yes_deliver'),
    )
    if (!isWanted || !(await areAsShown())) return
    const before = new Set(rows.value.filter(isDelivered).map(({ id }) => id))
    const { deliverDocumentDispatchMappingEntries } = DocumentDispatchCacheService
    const isDone = await succeeds(withSpinner(() => deliverDocumentDispatchMappingEntries(batch.value!)))
    await loadEntries()
    if (!isDone || loadingState.value !== 'mapping_entries_loaded') return
    const delivered = rows.value.filter(isDelivered)
    tellResult(delivered.filter(({ id }) => !before.has(id)).length, rows.value.length - delivered.length)
  }

  function openFile({ file }: EntryRow) {
    const { saveFileInBrowser, openFileInDevice } = ZvDocumentCacheService
    const open = Config.IsBuildTargetBrowser ? saveFileInBrowser : openFileInDevice
    void open(file)
  }

  const { busy } = useBusy()
  return {
    wrapper,
    batch,
    rows,
    upload,
    loadingState,
    loadEntries,
    edit,
    add,
    remove,
    deliver: () => busy(deliver),
    openFile,
  }
}
