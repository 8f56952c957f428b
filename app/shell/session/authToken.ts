import { readRecord } from '../http/readRecord'
import { ZvBase64UrlService } from './ZvBase64UrlService'

export type Family = 'groups' | 'channels' | 'calendars' | 'maps' | 'links'
type Role = `${'group' | 'channel' | 'calendar' | 'map'}${'Owner' | 'Author'}`

/** What a sign-in token says about its user. */
export interface TokenContent {
  userId?: string
  admin: boolean
  superior: boolean
  /** Ids of the objects in which the user has the role. */
  roles: Partial<Record<Role, Set<string>>>
  /** The permissions for all objects of a kind that the user may see: another role in one is a change, too. */
  visible: Record<Family, Set<string>>
}

interface UserClaim {
  id?: string
  roles?: string[]
  permissions?: string[]
}

/** The codes before the "#" of a permission. */
const CODES = new Map<string, { role?: Role; family?: Family }>([
  ['O', { role: 'groupOwner', family: 'groups' }],
  ['GA', { role: 'groupAuthor', family: 'groups' }],
  ['CO', { role: 'channelOwner', family: 'channels' }],
  ['CA', { role: 'channelAuthor', family: 'channels' }],
  ['CV', { family: 'channels' }],
  ['CAO', { role: 'calendarOwner', family: 'calendars' }],
  ['CAA', { role: 'calendarAuthor', family: 'calendars' }],
  ['CAR', { family: 'calendars' }],
  ['MO', { role: 'mapOwner', family: 'maps' }],
  ['MA', { role: 'mapAuthor', family: 'maps' }],
  ['MR', { family: 'maps' }],
  ['LV', { family: 'links' }],
])

export const noContent = (): TokenContent => ({
  admin: false,
  superior: false,
  roles: {},
  visible: { groups: new Set(), channels: new Set(), calendars: new Set(), maps: new Set(), links: new Set() },
})

/** Fails when the token can't be read. Its signature is the server's business. */
export function readAuthToken(token: string): TokenContent {
  const payload = JSON.parse(ZvBase64UrlService.decode(token.split('.')[1] ?? '')) as { user: string }
  const { id, roles = [], permissions = [] } = readRecord(payload.user) as UserClaim
  const content = { ...noContent(), userId: id, admin: roles.includes('ADMIN'), superior: roles.includes('SUPERIOR') }
  for (const permission of permissions) {
    const [, code = '', objectId = ''] = /^(.*?)#(.*)$/.exec(permission) ?? []
    const { role, family } = CODES.get(code) ?? {}
    if (role) (content.roles[role] ??= new Set()).add(objectId)
    if (family) content.visible[family].add(permission)
  }
  return content
}
