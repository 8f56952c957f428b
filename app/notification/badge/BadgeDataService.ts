import { BaseUrl } from '@/shell/config'
import { get, put } from '@/shell/http/answers'
import { http } from '@/shell/http/http'
import type { Ms } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { NEWS_SEEN } from '@/shell/storage/keys'
import { zvStorage } from '@/shell/storage/zvStorage'
import type { NotificationHistory, UserBadges } from '@/shell/Badge'

const url = (...path: string[]) => `${BaseUrl.badge}user/${path.map(encodeURIComponent).join('/')}`

/** The id of the user, who can have signed out by now. */
function me() {
  const userId = UserService.getUserId()
  if (!userId) throw 'user_already_signed_out'
  return userId
}

/** The other tabs of the browser count anew then. */
const noteSeen = () => zvStorage.set(NEWS_SEEN, Date.now())

/** The badge service's calls. */
export const BadgeDataService = {
  loadBadgesForUser: async () => get<UserBadges>(url(me())),
  loadBadgeHistoryForUser: async () => get<NotificationHistory>(url(me(), 'history')),
  setHistorySeenDate: async () => put(url(me(), 'history', 'lastdisplay'), { seen: true }),
  /** Empties a list, but for messages that came after `until`, or takes one thing out of all lists. */
  async reset(path: string[], until?: Ms) {
    await http.delete(url(me(), ...path) + (until ? `?until=${until}` : ''))
    noteSeen()
  },
  /** Gives what is left. */
  async resetAllBadges() {
    const left = await put<UserBadges>(url('reset'), { userId: me() })
    noteSeen()
    return left
  },
}
