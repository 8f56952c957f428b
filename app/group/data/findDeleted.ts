import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Id } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'
import { MessagesDataService } from './MessagesDataService'

/** In milliseconds: so soon what others have deleted leaves a screen, also when the back end tells nobody. */
export const LOOK_FOR_DELETED = 10_000

/** In milliseconds: what has just come over the socket can be a moment later where messages are read. */
const SETTLES = 2000

/** The ids of the messages around one of them. Where that one is refused, those around the newest, so that the chat is there. */
async function idsAround(groupId: Id, messageId: Id, size: number) {
  const around = (id: Id) => sameSession(MessagesDataService.listSurround(groupId, size, id))
  const { messages } = await around(messageId).catch(async (error) => {
    if (!ServerErrorService.notFound(error)) throw error
    const page = await sameSession(MessagesDataService.listNew(groupId, 1)).catch((reason) => {
      if (ServerErrorService.notFound(reason)) appEvents.send('group:lost', { groupId })
      throw reason
    })
    return page.messages[0] ? around(page.messages[0].id) : page
  })
  return new Set(messages.map(({ id }) => id))
}

/** Each message is either on the page around another one, or is asked for by itself. */
async function findMissing(groupId: Id, messageIds: readonly Id[]) {
  const missing: Id[] = []
  let unseen = messageIds
  while (unseen.length) {
    const asked = unseen[Math.floor(unseen.length / 2)]!
    const page = await idsAround(groupId, asked, Math.ceil(unseen.length / 2))
    if (!page.has(asked)) missing.push(asked)
    unseen = unseen.filter((id) => id !== asked && !page.has(id))
  }
  return missing
}

/** Those of a chat's messages that the server has no more: not every back end tells when one is deleted. */
export async function findDeleted(groupId: Id, messageIds: readonly Id[]) {
  const missing = await findMissing(groupId, messageIds)
  if (missing.length) await new Promise((resolve) => setTimeout(resolve, SETTLES))
  return findMissing(groupId, missing)
}
