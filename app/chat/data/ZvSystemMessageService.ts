import type { Id } from '@/shell/records'
import { quoted } from '@/shell/languages/quoted'
import { t, type KeyUnder } from '@/shell/languages/texts'
import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import { readRecord } from '@/shell/http/readRecord'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { createRealDate, isAllDay } from '@/ui/date-choice/serverDates'
import type { CachedMessage } from './CachedMessage'
import { systemMessageKinds, type SystemMessageKind, type SystemMessageValue } from './systemMessageKinds'

/** The parts of a shown line, for a template. */
interface SystemLine {
  before: string
  /** With the quotation marks; without an id the event can't be opened. */
  event?: { name: string; id?: Id }
  after: string
  note?: string
}

const text = (name: KeyUnder<'messages.system_message.text'>) => t(`messages.system_message.text.${name}`)
const escaped = (value: string) => value.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`)

function showLine(
  { event }: SystemMessageKind,
  sentence: string,
  { id, name = '', date, personalNote }: SystemMessageValue,
): string {
  if (!event) return escaped(sentence)
  const [tag, action] = event === 'open' ? ['a', ` data-event-id="${escaped(id)}"`] : ['span', '']
  const reference = `<${tag} class="system-message-link"${action}>'${escaped(name)}'</${tag}>`
  const note = personalNote ? `<blockquote class="system-message">${escaped(quoted(personalNote))}</blockquote>` : ''
  // Of all rehearsals with one name only one is called off, or begins earlier.
  const format = date && ZvDateFormatService[isAllDay(date) ? 'formatDate' : 'formatDateAndTime']
  const when = format ? ` (${format(createRealDate(date))})` : ''
  return escaped(sentence).replace('|EVENT|', () => reference + escaped(when)) + note
}

/** Takes apart what stands in the content of a system message, so that a template can build it without markup. */
function readLine(content: string): SystemLine {
  const { body } = new DOMParser().parseFromString(content, 'text/html')
  const link = body.querySelector<HTMLElement>('.system-message-link')
  const note = body.querySelector('.system-message')
  note?.remove()
  if (!link) return { before: body.textContent, after: '', note: note?.textContent ?? undefined }
  return {
    before: link.previousSibling?.textContent ?? '',
    event: { name: link.textContent, id: link.dataset.eventId },
    after: link.nextSibling?.textContent ?? '',
    note: note?.textContent ?? undefined,
  }
}

/**
 * Turns what the server tells about a group into a line of its chat, or marks it as not to be shown. A message that has
 * just come (`isLive`) also tells the caches. True when the signed-in user has caused it.
 */
function handleSystemMessage(groupId: Id, message: CachedMessage, isLive = false, { wasMissed = false } = {}): boolean {
  const payload = (message.payload ??= message.content)
  try {
    const { type, value } = readRecord(payload) as { type: string; value: SystemMessageValue }
    if (!GroupCacheService.getGroupWrapper(groupId)) {
      message.content = text('cannot_be_parsed_error')
      return false
    }
    const kind = Object.hasOwn(systemMessageKinds, type) ? systemMessageKinds[type]! : reportUnknown(message)
    const myId = UserService.getUserId()
    if (kind.sentence) message.content = showLine(kind, text(kind.sentence(value)), value)
    else message.shouldBeFiltered = true
    if (kind.event) message.eventMessage = true
    if (isLive) kind.notify?.(value, { myId, groupId, creationDate: message.creationDate, wasMissed })
    message.triggeringUserId = kind.causedBy && value[kind.causedBy]
    return Boolean(myId) && message.triggeringUserId === myId
  } catch (error) {
    const where = `message: ${payload}, groupId: ${groupId}`
    zvRemoteLogger.error(
      `ZvSystemMessageService: _handleSystemMessage() - Error parsing system message: ${String(error)}, ${where}`,
    )
    message.content = text('cannot_be_parsed_error')
    return false
  }
}

function reportUnknown(message: CachedMessage): SystemMessageKind {
  const shown = JSON.stringify(message)
  zvRemoteLogger.error(
    `ZvSystemMessageService: _handleSystemMessage() - Unknown message type, filtering message ${shown}`,
  )
  return {}
}

/** The lines that the server writes into a group's chat when something happens there. */
export const ZvSystemMessageService = { handleSystemMessage, readLine }
