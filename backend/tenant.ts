import type { Id, Iso } from '../app/common/records'
import type { TenantProperties } from '../app/common/tenant/TenantProperties'
import type { User, UserGroup } from '../app/common/user/User'
import type { ChatMessage, Group } from '../app/components/group/Group'

/** Everything that one organisation has. Each service of the back end owns the records that it names here. */
export interface Tenant {
  properties: TenantProperties & { tenantKey: string }
  /** Sign-ins are refused, as for an organisation of another environment. */
  otherEnvironment?: boolean
  users: Map<Id, User>
  passwords: Map<Id, string>
  userGroups: Map<Id, UserGroup>
  groups: Map<Id, Group>
  /** Oldest first, by group. */
  messages: Map<Id, ChatMessage[]>
}

/** A record's next `lastModified`: later than the one it has, even within the same millisecond. */
export function touch(record: { lastModified: Iso }) {
  const last = Date.parse(record.lastModified)
  record.lastModified = new Date(Math.max(now(), Number.isNaN(last) ? 0 : last + 1)).toISOString()
}

let clockShift = 0
/** The back end's time; tests move it. */
export const now = () => Date.now() + clockShift
export const moveClock = (minutes: number) => void (clockShift += minutes * 60_000)

let lastId = 0
/** A new id: letters and digits only. */
export const newId = (prefix: string) => `${prefix}n${(++lastId).toString(36)}`
