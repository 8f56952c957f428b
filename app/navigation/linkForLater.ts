import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'

const KEY = 'zv.link_for_later'
/** By then the history of the new user has begun. */
const OPENS_AFTER = 100

/** Keeps an address that only users can open, for whoever signs in next in this tab, also by way of another page. */
const keep = (address: string) => sessionStorage.setItem(KEY, address)

/** Leads on from the start page to the address that was opened before the sign-in. */
function open() {
  const address = sessionStorage.getItem(KEY)
  if (!address || !UserService.signedIn()) return
  sessionStorage.removeItem(KEY)
  setTimeout(() => UserService.signedIn() && void router.push(address), OPENS_AFTER)
}

export const linkForLater = { keep, open }
