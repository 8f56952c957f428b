import { isPassword } from './account/passwords'
import type { DemoOptions } from './frame/demoOptions'
import { startDuties } from './frame/duties'
import { forgetDeleted, isKnown } from './frame/forgotten'
import { isHere } from './frame/rights'
import type { Tenant } from './frame/tenant'
import { subjects } from './subjects'
import { createElsewhere, createHafenwerk, createOwn, createTellimora } from './tenant/demo/tenants'
import { tellChangedAccount } from './user/users'

/** The organisations by key, with everything that they hold at the start. */
export function createTenants(options: DemoOptions): Map<string, Tenant> {
  const created = options.isEmpty ? [createOwn()] : [createTellimora(), createHafenwerk(), createElsewhere()]
  const tenants = new Map(created.map((tenant) => [tenant.properties.tenantKey, tenant]))
  for (const [key, tenant] of tenants)
    for (const { demo } of subjects) demo?.[tenant.isOwn ? 'own' : key]?.(tenant, options)
  startTenants(tenants)
  return tenants
}

/** Earlier versions kept all of deleted people, and a server can end while an import deletes or deactivates many. */
function finishLeaving(tenant: Tenant) {
  for (const user of tenant.users.values()) if (!isHere(user) && isKnown(user)) tellChangedAccount(tenant, user)
  forgetDeleted(tenant)
}

/** Begins what goes on by itself in them. */
export function startTenants(tenants: Map<string, Tenant>) {
  for (const [key, tenant] of tenants) {
    for (const { start, startDemo } of subjects) {
      start?.(tenant)
      if (!tenant.isOwn) startDemo?.[key]?.(tenant)
    }
    finishLeaving(tenant)
    startDuties(tenant)
  }
}

const shownUsers = [
  { id: 'u4', who: 'member, a good first choice' },
  { id: 'u1', who: 'administrator' },
  { id: 'u2', who: 'superior' },
  { id: 'u3', who: 'member who owns groups' },
  { id: 'u5', who: 'member with a phone number' },
]

const ownUsers = [{ id: 'u1', who: 'administrator' }]

/** The sign-ins that the start shows. People may have changed their addresses and passwords since the data began. */
export const signInsOf = (tenant: Tenant, { password = '', passwords = {} }: DemoOptions) =>
  (tenant.isOwn ? ownUsers : shownUsers).map(({ id, who }) => {
    const first = passwords[id] ?? password
    const user = tenant.users.get(id)
    const name = user?.username ?? user?.mobilePhoneNumber ?? '(has left)'
    return { name, password: isPassword(tenant, id, first) ? first : '(has been changed)', who }
  })

/** Tells in the terminal where the data lies, and who can sign in. */
export function printDemo(folder: string | undefined, signIns: ReturnType<typeof signInsOf>) {
  const [nameWidth, passwordWidth] = (['name', 'password'] as const).map((column) =>
    Math.max(...signIns.map((row) => row[column].length)),
  )
  const rows = signIns.map(
    ({ name, password, who }) => `  ${name.padEnd(nameWidth!)}   ${password.padEnd(passwordWidth!)}   ${who}`,
  )
  if (folder) console.log(`Everything is kept in ${folder}. To begin anew, with dates of today, delete that folder.`)
  console.log(`\nSign in with\n${rows.join('\n')}\n`)
}
