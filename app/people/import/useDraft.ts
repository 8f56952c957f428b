import { is } from 'quasar'
import { ref, watch } from 'vue'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Id } from '@/shell/records'
import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { useViewEvents } from '@/shell/useViewEvents'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { keptForm } from '@/ui/modal/keptForm'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import type { UserImportDefinition } from '@/user/data/UserImport'
import { UserDataService } from '@/user/data/UserDataService'
import { matchColumnsAutomatically } from './assignment'
import type { UserImportTable } from './importTable'
import { UserImportService } from './UserImportService'
import { importMoves } from './importMoves'

/** The values that have an option. */
const optionsOf = ({ multiAttributeMappings }: UserImportDefinition) => multiAttributeMappings?.filter(({ id }) => id)

interface Kept {
  id: Id
  /** Of the columns that were changed: the others stay as somebody else may have stored them meanwhile. */
  definitions?: UserImportDefinition[]
  inviteUsers?: boolean
}

/** What an administrator has chosen and the server doesn't know yet: a reload finds it again. */
const choices = keptForm<Kept>({ name: ({ id }) => `userImport/${id}`, fields: ['definitions', 'inviteUsers'] })

/** The stored import that a step of the wizard works on. One that has been started, or is gone, leads to the list. */
export function useDraft(id: Id) {
  const table = ref<UserImportTable>()
  const hasFailed = ref(false)
  const inviteUsers = ref(false)
  let stored: (UserImportDefinition | undefined)[] = []
  let loadedVersion = ''
  const definitions = () => table.value!.cols.map(UserImportService.definitionOf)
  const changed = () => definitions().filter((definition, index) => !is.deepEqual(definition, stored[index]))

  async function load() {
    hasFailed.value = false
    try {
      const refreshed = TenantConfigurationService.refreshTenantProperties().catch(() => undefined) // new fields, too
      const [draft] = await Promise.all([UserDataService.loadUserImport(id), refreshed])
      if (draft.state !== 'DRAFT') return importMoves.toList()
      loadedVersion = draft.lastModified
      const kept = choices.take({ id })?.edited
      table.value = UserImportService.transformServerData(draft)
      // Options can have come or gone since: the server doesn't know of that.
      const isKnown = (column: UserImportDefinition, index: number) =>
        is.deepEqual(optionsOf(column), optionsOf(draft.definitions[index]!))
      stored = definitions().map((column, index) => (isKnown(column, index) ? column : undefined))
      const own = new Map(kept?.definitions?.map((definition) => [definition.fieldId, definition]))
      if (own.size) {
        const merged = draft.definitions.map((definition) => own.get(definition.fieldId) ?? definition)
        table.value = UserImportService.transformServerData({ ...draft, definitions: merged })
      }
      if (loadedVersion) matchColumnsAutomatically(table.value, loadedVersion) // many leave it to make missing fields
      inviteUsers.value = kept?.inviteUsers ?? false
      keep()
    } catch (error) {
      if (ServerErrorService.notFound(error)) return importMoves.toList()
      hasFailed.value = true
      reportFailure(error, 'UserImportController: Error loading import meta data')
    }
  }
  useViewEvents({ entered: () => void load() }) // fields can have got new options meanwhile
  watch(ZvLanguageService.getLanguage, () => table.value && load()) // the table names its fields

  const keep = () =>
    choices.keep(
      { definitions: changed(), inviteUsers: inviteUsers.value },
      { definitions: [], inviteUsers: false },
      { id },
    )
  /** To be called when the server knows how the columns are assigned. */
  function saved() {
    stored = definitions()
  }

  /**
   * Changes the import. When somebody else has changed or started it since it was loaded, it shows that instead: nothing
   * may start that this user hasn't seen. Tells whether it has worked.
   */
  async function change(work: () => Promise<unknown>, logText: string) {
    try {
      const isChanged = await withSpinner(async () => {
        const current = (await UserDataService.loadUserImports()).find((entry) => entry.id === id)
        if (current?.lastModified !== loadedVersion) return true
        await work()
        return false
      })
      if (!isChanged) return true
      const text = (part: 'title' | 'body') => t(`users.notification.${part}.import_changed`)
      NotificationFactory.warning(text('body'), text('title'))
      await load()
    } catch (error) {
      reportFailure(error, logText, { tell: true })
    }
    return false
  }

  return {
    table,
    hasFailed,
    inviteUsers,
    load,
    isChanged: () => changed().length > 0,
    keep,
    saved,
    change,
    forget: () => choices.forget({ id }),
  }
}
