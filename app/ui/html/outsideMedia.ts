import { isBackendUrl } from '@/shell/config'
import { UserService } from '@/shell/session/UserService'

/** What somebody wanted to see. Whoever signs in next is asked anew. */
const wanted = new Set<string>()
const keyOf = (address: string) => `${UserService.getSession()} ${address}`

function isOutside(address: string) {
  if (!URL.canParse(address, location.href)) return false
  const { protocol, origin } = new URL(address, location.href)
  return /^https?:$/.test(protocol) && origin !== location.origin && !isBackendUrl(address)
}

/**
 * Pictures and players of other hosts. A text that loaded them by itself would tell the host who reads it, and when: so they
 * wait until their reader wants them.
 */
export const outsideMedia = {
  isOutside,
  mustWait: (address: string) => isOutside(address) && !wanted.has(keyOf(address)),
  want: (address: string) => void wanted.add(keyOf(address)),
}
