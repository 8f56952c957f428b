import { Hono } from 'hono'
import { bodyOf, refuse, signedInAdmin, type Call, type CallEnv } from '../frame/call'
import { endLostSubscriptions } from '../frame/socket'
import { touch } from '../frame/tenant'
import { startImport } from './importRun'
import { showListedCode } from './registrations'
import { importsOf, saveImport, type UserImport } from './userImport'

export const imports = new Hono<CallEnv>()

function importCall(call: Call) {
  const caller = signedInAdmin(call)
  const table = importsOf(caller.tenant).get(call.req.param('id') ?? '') ?? refuse(404, 'no such import')
  return { ...caller, table }
}

const header = ({ id, filename, lastModified, state, counts }: UserImport) => ({
  id,
  filename,
  lastModified,
  state,
  ...counts,
})
const whole = (table: UserImport) => ({
  ...header(table),
  definitions: table.definitions,
  records: [...table.records.values()],
})

imports.get('/', (call) => call.json([...importsOf(signedInAdmin(call).tenant).values()].map(header)))
imports.get('/:id', (call) => {
  const { tenant, me, table } = importCall(call)
  const records = Array.from(table.records.values(), ({ userId = '', ...row }) => ({
    ...row,
    code: showListedCode(tenant, me, tenant.users.get(userId)),
  }))
  return call.json({ ...whole(table), records })
})

imports.post('/', async (call) => call.json(whole(saveImport(signedInAdmin(call).tenant, await bodyOf(call)))))

imports.put('/:id', async (call) => {
  const { tenant, table } = importCall(call)
  if (table.state !== 'DRAFT') refuse(400, 'has been started')
  return call.json(whole(saveImport(tenant, await bodyOf(call), table.id)))
})

imports.delete('/:id', (call) => {
  const { tenant, table } = importCall(call)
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
    endLostSubscriptions(tenant) // some of the people may be gone already
  } else if (action === 'RUN' || action === 'RUN_AND_INVITE') {
    if (table.state !== 'DRAFT') refuse(400, 'has been started')
    startImport(tenant, table, action, me)
  } else if (action === 'INVITE') {
    if (table.state !== 'DONE_RUN_WITHOUT_INVITATION') refuse(400, 'nobody to invite')
    startImport(tenant, table, action, me)
  } else refuse(400, 'unknown action')
  return call.body(null, 204)
})
