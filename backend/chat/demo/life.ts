/*
 * Keeps the demo chats moving: a bot answers what people write, and on request a fixed round of
 * small talk adds lines minute by minute. Both post through `writeMessage`, so their lines are
 * stored, sent out and badged like those of a person. Posting also calls the bot's own listener
 * again, which is why it ignores messages from itself; otherwise each answer would set off
 * another.
 */
import type { Id } from '@/shell/records'
import { everyMinute } from '../../frame/duties'
import { membersOf } from '../../frame/membership'
import { isServed } from '../../frame/socket'
import type { Tenant } from '../../frame/tenant'
import { unattended } from '../../frame/unattended'
import { onMessage, writeMessage } from '../messages'

const BOT = 'u15'
const ANSWER_AFTER = 2000

const write = (tenant: Tenant, groupId: Id, userId: Id, content: string) =>
  writeMessage(tenant, groupId, { userId, content, messageType: 'TEXT' })

/** What the bot heard, as plain text; it may hold anything, so no markup gets through. */
const heard = (content: string) =>
  content
    .replace(/<[^>]*>/g, ' ')
    .replace(/[<>]/g, '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 80)

/** The bot answers whoever writes to it, in chats and where the two are alone. */
function answerMessages(tenant: Tenant) {
  onMessage(tenant, (groupId, message) => {
    const group = tenant.groups.get(groupId)
    if (!group || message.userId === BOT) return
    const members = membersOf(tenant, group)
    if (!members.has(BOT) || !(group.rapid || members.size === 2)) return
    // Other types hold a file's id as content, so they get the plain thanks, as does a text of
    // which `heard` leaves nothing. `<p>Hi <b>Tom</b></p>` becomes `Hi Tom`.
    const text = message.messageType === 'TEXT' ? heard(message.content) : ''
    const isGerman = tenant.users.get(message.userId)?.language !== 'en'
    const [echo, thanks] = isGerman ? ['Notiert:', 'Danke, ist angekommen!'] : ['Noted:', 'Thanks, I have got it!']
    const answer = text ? `<p>${echo} ${text}</p>` : `<p>${thanks}</p>`
    setTimeout(() => {
      // The group can disappear during the two seconds, so it is looked up again. `unref` keeps a
      // waiting answer from holding the process open.
      if (isServed(tenant) && tenant.groups.has(groupId)) unattended(() => write(tenant, groupId, BOT, answer))
    }, ANSWER_AFTER).unref()
  })
}

const smallTalk: [Id, Id, string][] = [
  ['g1', 'u5', '<p>Kurzes Update vom Kai: alles im Plan.</p>'],
  ['r1', 'u1', '<p>Hast du schon Mittag gegessen?</p>'],
  ['g6', 'u3', '<p>Es gibt noch Kuchen!</p>'],
  ['g3', 'u2', '<p>Ich habe noch zwei Helfer gefunden.</p>'],
  ['g1', 'u2', '<p>Der Lieferant hat zurückgerufen, der Termin steht.</p>'],
  ['g9', 'u26', '<p>Der Drucker geht wieder, danke!</p>'],
]

/** With the setting DEMO_LIVE somebody writes once a minute. */
function talkOnAndOn(tenant: Tenant) {
  let turn = 0
  everyMinute(tenant, () => {
    // Turn 6 is entry 0 again. The turn moves on even if the group is gone, so that minute passes
    // in silence.
    const [groupId, userId, content] = smallTalk[turn++ % smallTalk.length]!
    if (tenant.groups.has(groupId)) write(tenant, groupId, userId, content)
  })
}

export function startChatting(tenant: Tenant) {
  answerMessages(tenant)
  // Any non-empty value switches it on, even `0` or `false`.
  if (process.env.DEMO_LIVE) talkOnAndOn(tenant)
}
