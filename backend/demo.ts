import type { DemoOptions } from './frame/demoOptions'
import { startDuties } from './frame/duties'
import type { Tenant } from './frame/tenant'
import { subjects } from './subjects'
import { createElsewhere, createHafenwerk, createTellimora } from './tenant/demo/tenants'

/** The demo organisations by key, with everything that they hold at the start. */
export function createTenants(options: DemoOptions): Map<string, Tenant> {
  const tenants = new Map(
    [createTellimora(), createHafenwerk(), createElsewhere()].map((tenant) => [tenant.properties.tenantKey, tenant]),
  )
  for (const [key, tenant] of tenants) {
    for (const { demo, start } of subjects) {
      demo?.[key]?.(tenant, options)
      start?.(tenant)
    }
    startDuties(tenant)
  }
  return tenants
}

const shownUsers = [
  { id: 'u4', name: 'tom@demo.example', who: 'member, a good first choice' },
  { id: 'u1', name: 'mara@demo.example', who: 'administrator' },
  { id: 'u2', name: 'jonas@demo.example', who: 'superior' },
  { id: 'u3', name: 'lea@demo.example', who: 'member who owns groups' },
  { id: 'u5', name: '+49 171 3920001', who: 'member with a phone number' },
]

/** The sign-ins that the start shows. */
export const signInsOf = ({ password = '', passwords = {} }: DemoOptions) =>
  shownUsers.map(({ id, name, who }) => ({ name, password: passwords[id] ?? password, who }))

/** Shows them in the terminal, as a table. */
export function printSignIns(signIns: ReturnType<typeof signInsOf>) {
  const width = Math.max(...signIns.map(({ name }) => name.length))
  const rows = signIns.map(({ name, password, who }) => `  ${name.padEnd(width)}   ${password}   ${who}`)
  console.log(`\nSign in with\n${rows.join('\n')}\n`)
}
