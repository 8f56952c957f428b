import type { Id } from '@/shell/records'
import { BaseUrl } from '@/shell/config'
import { http } from '@/shell/http/http'
import { NEWS_SEEN } from '@/shell/storage/keys'
import { zvStorage } from '@/shell/storage/zvStorage'
import { otherNews, type NotificationHistory, type OtherTop, type UserBadges } from '@/shell/Badge'

const SIGNED_OUT = 'user_already_signed_out'

type UserId = Id | null | undefined

const url = (path: string[]) => BaseUrl.badge + path.map(encodeURIComponent).join('/')

/** The address of something that belongs to the user, who can have signed out by now. */
function own(userId: UserId, ...path: string[]) {
  if (!userId) throw SIGNED_OUT
  return url(['user', userId, ...path])
}

const get = async <T>(address: string) => (await http.get<T>(address)).data
const put = async <T>(address: string, body: unknown) => (await http.put<T>(address, body)).data

/** The other tabs of the browser count anew then. */
const noteSeen = () => zvStorage.set(NEWS_SEEN, Date.now())

async function remove(...target: Parameters<typeof own>) {
  await http.delete(own(...target))
  noteSeen()
}

/** The badge service's calls. The resets empty a list or take one thing out of all lists. */
export const BadgeDataService = {
  loadBadgesForUser: async (userId: UserId) => get<UserBadges>(own(userId)),
  loadBadgeHistoryForUser: async (userId: UserId) => get<NotificationHistory>(own(userId, 'history')),
  setHistorySeenDate: async (userId: UserId) => put(own(userId, 'history', 'lastdisplay'), { seen: true }),

  resetGroupBadge: (userId: UserId, groupId: Id, type: string) => remove(userId, 'group', groupId, 'type', type),
  resetGroupEventBadge: (userId: UserId, groupId: Id, eventId: Id) =>
    remove(userId, 'group', groupId, 'event', eventId),
  resetGroupDocumentBadge: (userId: UserId, groupId: Id, galleryId: Id) =>
    remove(userId, 'group', groupId, 'document', galleryId),
  resetChannelBadge: (userId: UserId, channelId: Id, type: string) =>
    remove(userId, 'channel', channelId, 'type', type),
  resetChannelArticleBadge: (userId: UserId, channelId: Id, articleId: Id) =>
    remove(userId, 'channel', channelId, 'article', articleId, 'all'),
  resetFormTemplateBadge: (userId: UserId, formTemplateId: Id, type: string) =>
    remove(userId, 'template', formTemplateId, 'type', type),
  resetFormBadge: (userId: UserId, formTemplateId: Id, formId: Id) =>
    remove(userId, 'template', formTemplateId, 'form', formId),
  resetDispatchBadge: (userId: UserId, mappingId: Id, entryId: Id) =>
    remove(userId, 'dispatch', 'mapping', mappingId, 'entry', entryId),
  resetOtherBadges: (userId: UserId, top: OtherTop) => remove(userId, ...otherNews[top].path),
  /** Gives what is left. */
  async resetAllBadges(userId: UserId) {
    if (!userId) throw SIGNED_OUT
    const left = await put<UserBadges>(url(['user', 'reset']), { userId })
    noteSeen()
    return left
  },
}
