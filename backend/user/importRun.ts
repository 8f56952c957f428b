import type { User } from '@/user/data/User'
import { forgetDeleted } from '../frame/forgotten'
import { inSlices } from '../frame/inSlices'
import { touch, type Tenant } from '../frame/tenant'
import { changedByItself, unattended } from '../frame/unattended'
import { applyRow, newRun, readRow, type Outcome, type ReadRow } from './importRow'
import { invitationAddress, remind } from './registrations'
import { noCounts, rowsOf, runningImports, type ImportRow, type UserImport } from './userImport'
import { tellChangedAccount } from './users'

const RUN_TIME = 5000

type RunAction = 'RUN' | 'RUN_AND_INVITE' | 'INVITE'
const results: Record<RunAction, { during: string; after: string }> = {
  RUN: { during: 'RUN_WITHOUT_INVITATION', after: 'DONE_RUN_WITHOUT_INVITATION' },
  RUN_AND_INVITE: { during: 'RUN_INVITATION', after: 'DONE_RUN_WITH_INVITATION' },
  INVITE: { during: 'RUN_INVITATION', after: 'DONE_RUN_INVITATION' },
}

/** "CREATED" counts as countCreated, and what was skipped nowhere. */
const counterOf = (outcome: Outcome) =>
  `count${outcome.charAt(0)}${outcome.slice(1).toLowerCase()}` as keyof typeof noCounts

/** The organisations whose people an import is changing. */
const atWork = new WeakSet<Tenant>()

/** Runs for a while, so that it can be watched and cancelled, and changes the users at the end. */
export function startImport(tenant: Tenant, table: UserImport, action: RunAction, admin: User) {
  const { during, after } = results[action]
  table.state = during
  touch(table)
  const ownRun = {}
  runningImports.set(table, ownRun)
  const isNewest = () => runningImports.get(table) === ownRun
  const goesOn = () => isNewest() && table.state === during // neither cancelled nor deleted
  function finish() {
    if (goesOn()) touch(Object.assign(table, { state: after }))
    if (isNewest()) runningImports.delete(table)
    atWork.delete(tenant)
    unattended(() => forgetDeleted(tenant))
    changedByItself.tell(tenant)
  }
  function start() {
    if (!goesOn()) return void (isNewest() && runningImports.delete(table)) // a deleted one has no rows any more
    if (atWork.has(tenant)) return void setTimeout(start, 100).unref() // it doesn't know whom the other one creates
    atWork.add(tenant)
    if (action === 'INVITE') inSlices(rowsOf(table), (row) => goesOn() && invite(tenant, table, row), finish)
    else {
      const run = newRun(tenant, table.definitions, action === 'RUN_AND_INVITE', admin)
      const rows: [number, ReadRow][] = []
      const unclear: typeof rows = []
      const work = ([place, row]: [number, ReadRow], isLastTry = true) => {
        if (!goesOn()) return
        const outcome = applyRow(run, row, isLastTry)
        // Later rows can tell whom it means: families share an address, and two people can have one name.
        if (!isLastTry && outcome.state === 'ERROR') return void unclear.push([place, row])
        table.outcomes.set(String(place), outcome)
        // Those who were there already aren't new.
        const counter = counterOf(outcome.foundId && outcome.state === 'INVITED' ? 'UPDATED' : outcome.state)
        if (counter in noCounts) table.counts[counter]++
        if (action === 'RUN_AND_INVITE' && outcome.state === 'CREATED') table.counts.countUnreached++
        if (outcome.errors.some(({ value }) => value === 'deactivated')) table.counts.countLockedOut++
      }
      // Also when it was cancelled: some are gone already.
      const tell = () => inSlices([...run.changedAccounts], (user) => tellChangedAccount(tenant, user), finish)
      const workAgain = () => inSlices(unclear, work, tell)
      const begin = () => inSlices(rows, (entry) => work(entry, false), workAgain)
      inSlices([...rowsOf(table).entries()], ([place, row]) => void rows.push([place, readRow(run, row)]), begin)
    }
  }
  setTimeout(start, RUN_TIME).unref()
}

/** Invites whom a row has created or given another address, unless they have been invited or have registered meanwhile. */
function invite(tenant: Tenant, { counts }: UserImport, { userId = '', state }: ImportRow) {
  const user = tenant.users.get(userId)
  if (!user?.enabled || user.state !== 'INVITED' || user.invitationSent) return
  if (!invitationAddress(tenant, user)) return void counts.countUnreached++
  remind(tenant, user)
  if (state !== 'CREATED') return
  counts.countInvited++
  counts.countCreated--
}
