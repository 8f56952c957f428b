import { BASE_CONFIG } from '@/shell/config'
import { UserService } from '@/shell/session/UserService'
import { isInUse } from '@/tenant/inUse'

/** Whose records a cache is to hold now: those of the signed-in user, or what the organisation in use shows to visitors. */
export const reader = () => UserService.getUserId() ?? `visitors of ${BASE_CONFIG.settings.serverTenantKey}`

/** Whether a cache holds what somebody else has read: a visitor who has signed in, for one. */
export const isOfOthers = (held: string | undefined) => Boolean(held) && held !== reader()

/** Whether there is anybody to see records: without a public area only a user. */
export const hasReader = () =>
  UserService.signedIn() || (isInUse('publicArea') && Boolean(BASE_CONFIG.settings.serverTenantKey))
