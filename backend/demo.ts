import { randomInt } from 'node:crypto'
import { remindOfDocuments } from './document/documents'
import { startDuties } from './frame/duties'
import type { Tenant } from './frame/tenant'
import { addBadges } from './notification/demo/badges'
import { addGroups, addHafenwerkGroup } from './group/demo/groups'
import { addImports } from './user/demo/imports'
import { addLife } from './chat/demo/life'
import { addDocuments } from './document/demo/documents'
import { addMessages } from './chat/demo/messages'
import { addMoreGroups } from './group/demo/moreGroups'
import { createElsewhere, createHafenwerk, createTellimora } from './tenant/demo/tenants'
import { addHafenwerkUsers, addMoreUsers, addUsers, setPasswords } from './user/demo/users'

export interface DemoOptions {
  /** For all demo users. */
  password?: string
  /** For single users, by id. */
  passwords?: Record<string, string>
  /** How many users and groups there are at least, to try long lists. */
  users?: number
  groups?: number
}

/** The settings DEMO_PASSWORD, DEMO_PASSWORD_{user id}, DEMO_USERS and DEMO_GROUPS. */
export function demoSettings(env = process.env): DemoOptions {
  const own = Object.entries(env).flatMap(([name, value]) => {
    const id = /^DEMO_PASSWORD_(\w+)$/.exec(name)?.[1]
    return id && value ? [[id.toLowerCase(), value]] : []
  })
  return {
    password: env.DEMO_PASSWORD || randomPassword(),
    passwords: Object.fromEntries(own),
    users: Number(env.DEMO_USERS) || 0,
    groups: Number(env.DEMO_GROUPS) || 0,
  }
}

/** Easy to read and to type: "Tamo-Rike-4821". */
function randomPassword() {
  const pick = (letters: string) => letters[randomInt(letters.length)]
  const syllables = () => `${pick('BDFGKLMNPRSTVZ')}${pick('aeiou')}${pick('bdfgklmnprstvz')}${pick('aeiou')}`
  return `${syllables()}-${syllables()}-${randomInt(1000, 10000)}`
}

/** The demo organisations by key, with everything that they hold at the start. */
export function createTenants(options: DemoOptions): Map<string, Tenant> {
  const tellimora = createTellimora()
  addUsers(tellimora)
  addGroups(tellimora)
  addMessages(tellimora)
  addDocuments(tellimora)
  addBadges(tellimora)
  addImports(tellimora)
  addLife(tellimora)
  addMoreUsers(tellimora, (options.users ?? 0) - tellimora.users.size)
  addMoreGroups(tellimora, (options.groups ?? 0) - tellimora.groups.size)

  const hafenwerk = createHafenwerk()
  addHafenwerkUsers(hafenwerk)
  addHafenwerkGroup(hafenwerk)

  for (const tenant of [tellimora, hafenwerk]) {
    setPasswords(tenant, options)
    remindOfDocuments(tenant)
    startDuties(tenant)
  }
  return new Map([tellimora, hafenwerk, createElsewhere()].map((tenant) => [tenant.properties.tenantKey, tenant]))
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
