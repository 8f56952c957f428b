import { SWITCH_TOKENS } from '@/shell/storage/keys'
import { zvStorage } from '@/shell/storage/zvStorage'

/** The session that a user has left in another organisation. */
export interface TenantToken {
  tenantKey: string
  tenantName: string
  token: string
  /** The address of the user, for whom alone it counts. */
  useremail: string
}

const all = () => (zvStorage.p[SWITCH_TOKENS] as TenantToken[] | undefined) ?? []

/** The user's own sessions, without those of anybody else. */
const tokensOf = (useremail: string) => all().filter((entry) => entry.useremail === useremail)

export const tenantTokens = { of: tokensOf, store: (tokens: TenantToken[]) => zvStorage.set(SWITCH_TOKENS, tokens) }
