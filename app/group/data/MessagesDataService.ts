import type { Id } from '@/shell/records'
import { BaseUrl } from '@/shell/config'
import { http } from '@/shell/http/http'
import { UserService } from '@/shell/session/UserService'
import { quoteOf, type ChatMessage } from '../Group'

export type NewMessage = Pick<
  ChatMessage,
  'userId' | 'cmId' | 'content' | 'documentEmbeddedGalleryIds' | 'imageEmbeddedGalleryIds' | 'systemMessage' | 'quote'
>

/** In no particular order. */
export interface MessagePage {
  messages: ChatMessage[]
}

const url = (...path: string[]) => `${BaseUrl.message}group/${path.map(encodeURIComponent).join('/')}`
const get = async <T>(address: string) => (await http.get<T>(address, { headers: { Accept: 'application/json' } })).data

const list =
  (page: 'new' | 'old' | 'next' | 'surround') =>
  (groupId: Id, fetchSize: number, fromMessageId: Id = '') =>
    get<MessagePage>(`${url(groupId, page)}?fromMessageId=${encodeURIComponent(fromMessageId)}&fetchSize=${fetchSize}`)

/** Sends the listed fields only: the record can hold more than the server may get. */
async function create(groupId: Id, message: NewMessage) {
  const { userId, cmId, content, documentEmbeddedGalleryIds, imageEmbeddedGalleryIds, systemMessage, quote } = message
  const body = { userId, cmId, content, documentEmbeddedGalleryIds, imageEmbeddedGalleryIds, systemMessage }
  const numbered = { zvMayRepeat: Boolean(cmId) } // each server knows the numbers of messages
  return (await http.post<ChatMessage>(url(groupId), { ...body, quote: quote && quoteOf(quote) }, numbered)).data
}

/** The message service's calls. */
export const MessagesDataService = {
  create,
  deleteMessage: (groupId: Id, messageId: Id) =>
    http.delete(url(groupId, 'user', UserService.getUserId() ?? '', 'message', messageId)),
  /** The newest messages, or those after a message. A full page means that there can be more. */
  listNew: list('new'),
  /** Those before a message; fewer than asked for when the chat begins there. */
  listOld: list('old'),
  /** Those after a message. */
  listNext: list('next'),
  /** A message with as many on either side. */
  listSurround: list('surround'),
  /** The newest message of each group that has any. */
  listLatestMessagesForGroups: () => get<{ latest?: Record<Id, ChatMessage> }>(url('latest')),
  /** Gives the translated fields of the message. */
  translateMessage: async (groupId: Id, messageId: Id, isoCode639_1: string) =>
    (await http.put<Partial<ChatMessage>>(url(groupId, 'message', messageId, 'translation'), { isoCode639_1 })).data,
}
