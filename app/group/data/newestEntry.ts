/*
 * Turns a chat message into the single line that stands for its group. The text is ready at once:
 * system messages and files get a translated sentence, text messages their own beginning. The
 * author comes later, so an entry is handed out without one and completed in place; the `changed`
 * callback of the caller then tells that it differs from what was stored.
 */
import { reactive, toRaw } from 'vue'
import { UserCacheService } from '@/user/data/UserCacheService'
import { beginningInOneLine } from '@/ui/utilities/htmlText'
import { t, type KeyUnder } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import type { ChatMessage } from '../Group'
import type { NewestEntry } from '../GroupWrapper'

type Text = KeyUnder<'dashboard.newest_entry.label'>
/**
 * A type that is missing here gives no text, and newestEntries then searches for an older message
 * that has a line.
 */
const EVENT_TEXTS: Record<string, Text> = {
  EVENT_NEW: 'event_poll_new',
  EVENT_UPDATED_VOTE: 'event_poll_updated',
  EVENT_UPDATED_FINALIZED: 'event_poll_updated',
  EVENT_FINALIZED: 'event_finalized',
  EVENT_CANCELED: 'event_canceled',
  EVENT_DELETED: 'event_deleted',
}
const FILE_TEXTS: Record<string, Text> = {
  IMAGE: 'image_sent',
  DOCUMENT: 'document_sent',
  VOICE: 'voicemessage_sent',
}

/** More than a line of any screen holds. */
const LONGEST = 300

const text = (name: Text) => t(`dashboard.newest_entry.label.${name}`)

type Content = Pick<ChatMessage, 'systemMessage' | 'messageType' | 'content'> & {
  /** What the server has told, when the content is the chat's sentence for it already. */
  payload?: string
}

/** One line about a message. */
export function newestEntryText({ systemMessage, messageType, content, payload }: Content): string {
  if (systemMessage) {
    const name = EVENT_TEXTS[systemTypeOf(payload ?? content)]
    return name ? text(name) : ''
  }
  if (messageType !== 'TEXT') return text(FILE_TEXTS[messageType] ?? 'message_sent')
  // An empty text would count as a message without a line, so a general sentence stands in.
  return beginningInOneLine(content ?? '', LONGEST) || text('document_or_image_sent')
}

function systemTypeOf(content: string): string {
  // A system message that can't be parsed is logged and not thrown: one of them would otherwise
  // end the loading of the lines for all groups.
  try {
    return (JSON.parse(content) as { type: string }).type
  } catch (error) {
    zvRemoteLogger.error('GroupCacheService: Error reading a system message', error)
    return ''
  }
}

/** The author follows when the user is there; without one the line stands alone. */
export async function nameAuthor(entry: NewestEntry, userId: Id, changed: () => void) {
  const user = await UserCacheService.getUser(userId).catch(() => undefined)
  // Reading from a reactive entry gives a proxy, hence the comparison of the raw objects. The same
  // author again causes no call of `changed`.
  if (!user || typeof user === 'string' || toRaw(entry.author) === toRaw(user.smallProfile)) return
  entry.author = user.smallProfile
  changed()
}

export function toNewestEntry(message: ChatMessage, changed: () => void): NewestEntry {
  const { id, creationDate, userId } = message
  // Reactive from the start, since nameAuthor sets the author on this very object after it was
  // returned.
  const entry = reactive<NewestEntry>({
    text: newestEntryText(message),
    message: { id, creationDate, userId },
    until: id,
  })
  void nameAuthor(entry, userId, changed)
  return entry
}

export const loadingErrorEntry = (): NewestEntry => ({ text: t('common.label.loading_error') })
