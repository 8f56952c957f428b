/*
 * Answers the requests with which administrators list, read, save, delete and run imports. Calls
 * for one import look it up among those of the caller's own tenant, so an id from elsewhere ends
 * in a 404. Creating and replacing share one path, which reads the body, turns it into rows and a
 * file, and then stores them. Only drafts can be replaced or run; afterwards an import can be
 * cancelled while it runs, or its people invited once it is done.
 */
import { Hono } from 'hono'
import { bodyOf, refuse, signedInAdmin, type Call, type CallEnv } from '../frame/call'
import { pauses } from '../frame/inSlices'
import { touch, type Tenant } from '../frame/tenant'
import { startImport } from './importRun'
import { showListedCode } from './registrations'
import { fileOfRows, importsOf, rowsIn, rowsOf, saveImport, type UserImport } from './userImport'

export const imports = new Hono<CallEnv>()

function importCall(call: Call) {
  const caller = signedInAdmin(call)
  const table = importsOf(caller.tenant).get(call.req.param('id') ?? '') ?? refuse(404, 'no such import')
  return { ...caller, table }
}

const header = ({ id, filename, lastModified, state, counts }: UserImport) => {
  return { id, filename, lastModified, state, ...counts }
}
const whole = (table: UserImport, records: object[]) => ({ ...header(table), definitions: table.definitions, records })

imports.get('/', (call) => call.json([...importsOf(signedInAdmin(call).tenant).values()].map(header)))
imports.get('/:id', (call) => {
  const { tenant, table } = importCall(call)
  // A row without userId looks up '', and foundId is kept out of the answer.
  const records = rowsOf(table).map(({ userId = '', foundId: _found, ...row }) => ({
    ...row,
    code: showListedCode(call, tenant.users.get(userId)),
  }))
  return call.json(whole(table, records))
})

function draftOfCall(call: Call) {
  const found = importCall(call)
  return found.table.state === 'DRAFT' ? found : refuse(400, 'has been started')
}

/** Tables can be so large that others get answers between the steps: what was checked before can have changed by then. */
async function save(call: Call, check: (call: Call) => { tenant: Tenant; table?: UserImport }) {
  // Turns callers away before their body is read; the result is dropped, as only the later check
  // counts.
  check(call)
  const pause = pauses()
  const body = await bodyOf(call)
  await pause()
  const rows = rowsIn(body)
  const file = fileOfRows(rows)
  await pause()
  const sent = (await call.get('keepUpload')?.(file)) ?? file
  // Nothing is awaited between this check and saveImport, so a draft that was started during the
  // upload is refused and not overwritten.
  const { tenant, table } = check(call)
  return call.json(whole(saveImport(tenant, body, rows, sent, table?.id), rows))
}
// The check for a new import returns no table, so no id is passed on; PUT hands over that of its
// draft.
imports.post('/', (call) => save(call, signedInAdmin))
imports.put('/:id', (call) => save(call, draftOfCall))

imports.delete('/:id', (call) => {
  const { tenant, table } = importCall(call)
  // Whatever still holds the table after it has left the map sees that it is cancelled.
  table.state = 'CANCEL'
  importsOf(tenant).delete(table.id)
  return call.body(null, 204)
})

imports.put('/:id/process', async (call) => {
  const { tenant, me, table } = importCall(call)
  const { action } = await bodyOf(call)
  if (action === 'CANCEL') {
    if (!table.state.startsWith('RUN')) refuse(409, 'already finished')
    table.state = 'CANCEL'
    touch(table)
  } else if (action === 'RUN' || action === 'RUN_AND_INVITE') {
    if (table.state !== 'DRAFT') refuse(400, 'has been started')
    startImport(tenant, table, action, me)
  } else if (action === 'INVITE') {
    if (table.state !== 'DONE_RUN_WITHOUT_INVITATION') refuse(400, 'nobody to invite')
    startImport(tenant, table, action, me)
  } else refuse(400, 'unknown action')
  return call.body(null, 204)
})
