import { ref } from 'vue'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Id } from '@/shell/records'
import { keptForm } from '@/ui/modal/keptForm'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { UserImportDefinition } from '@/user/data/UserImport'
import { UserDataService } from '@/user/data/UserDataService'
import type { UserImportTable } from './importTable'
import { UserImportService } from './UserImportService'
import { importMoves } from './importMoves'

interface Kept {
  id: Id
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
  let stored: Kept = { id }
  const definitions = () => table.value!.cols.map(UserImportService.definitionOf)

  async function load() {
    hasFailed.value = false
    try {
      const draft = await UserDataService.loadUserImport(id)
      if (draft.state !== 'DRAFT') return importMoves.toList()
      const kept = choices.take({ id })
      table.value = UserImportService.transformServerData(draft)
      saved()
      if (kept?.definitions)
        table.value = UserImportService.transformServerData({ ...draft, definitions: kept.definitions })
      inviteUsers.value = kept?.inviteUsers ?? false
      keep()
    } catch (error) {
      if (ServerErrorService.notFound(error)) return importMoves.toList()
      hasFailed.value = true
      reportFailure(error, 'UserImportController: Error loading import meta data')
    }
  }
  void load()

  const keep = () => choices.keep({ definitions: definitions(), inviteUsers: inviteUsers.value }, stored, { id })
  /** The server knows how the columns are assigned. */
  function saved() {
    stored = { id, definitions: definitions(), inviteUsers: false }
  }

  return { table, hasFailed, inviteUsers, load, keep, saved, forget: () => choices.forget({ id }) }
}
