/*
 * Fills the chats of the demo organisations with past messages. `toMessages` turns the short rows
 * of a chat into full messages, and `addMessages` puts them straight into the store, so nothing is
 * sent to open clients, no badge is raised and the bot doesn't hear them. The order within a chat
 * matters twice: quotes count rows as written, while the store needs the oldest message first,
 * since `addLine` dates a new line after the last one held.
 */
import type { Id } from '@/shell/records'
import { quoteOf, type ChatMessage } from '@/group/Group'
import { moment } from '../../frame/moments'
import type { Tenant } from '../../frame/tenant'
import { addMessages } from '../messages'
import { harbourChat, type Row } from './harbourChat'

const chats: Record<Id, Row[]> = {
  g1: harbourChat,
  g2: [
    ['6 09:00', 'u1', '<p>Der Aufzug in Haus B wird am Montag gewartet. Bitte nutzt solange das Treppenhaus.</p>'],
    ['2 12:30', 'u2', '<p>Die neuen Parkausweise liegen am Empfang bereit.</p>'],
  ],
  g3: [
    ['8 18:10', 'u3', '<p>Wer hilft beim Aufbau des Infostands?</p>'],
    ['8 18:25', 'u4', '<p>Count me in, I have a van.</p>'],
    ['7 07:40', 'u5', '<p>Ich komme ab zehn dazu.</p>'],
  ],
  g4: [
    ['5 10:00', 'u1', '<p>Moin Hamburg! Das Büro bleibt am Brückentag geschlossen.</p>'],
    ['5 10:12', 'u1', '<p>Wer die Pflanzen gießen kann, meldet sich bitte bei mir.</p>'],
  ],
  g6: [
    ['4 11:50', 'u5', '<p>Heute gibt es Kürbissuppe, bitte Schüsseln zurückbringen.</p>'],
    ['4 12:45', 'u4', '<p>Best soup in weeks!</p>'],
    ['3 09:05', 'u3', '<p>Wer hat den letzten Kaffee genommen, ohne neuen zu kochen? ☕</p>'],
  ],
  g7: [['3 13:00', 'u4', '<p>Idea: a shared calendar for the meeting rooms.</p>']],
  g8: [['6 14:20', 'u1', '<p>Vorschläge für den Ausflug bitte bis Freitag.</p>']],
  g9: [
    ['7 08:20', 'u26', '<p>Der Drucker im zweiten Stock druckt nur noch blau.</p>'],
    ['7 08:55', 'u2', '<p>Neue Patronen sind bestellt, nehmt solange den im ersten.</p>'],
  ],
  g10: [['2 17:05', 'u27', '<p>Heute 18 Uhr, sieben Kilometer um die Alster?</p>']],
  g11: [['9 15:30', 'u30', '<p>Die Entwürfe für den Messestand sind da.</p>']],
  g12: [['1 06:50', 'u31', '<p>Stau auf der A7, ich komme zehn Minuten später.</p>']],
  r1: [
    ['3 16:00', 'u4', '<p>Hi Mara, do you have the figures for the quarterly report?</p>'],
    ['3 16:20', 'u1', '<p>Klar, ich schicke sie dir morgen.</p>'],
    ['52', 'u1', '<p>Die Zahlen sind fertig. Hast du heute noch zehn Minuten?</p>'],
    ['50', 'u1', '<p>Dann gehen wir sie kurz gemeinsam durch.</p>'],
  ],
  r2: [
    ['2 09:30', 'u4', '<p>Hello Robin</p>'],
    ['2 09:31', 'u15', '<p>Hello! Write to me and I will answer.</p>'],
  ],
  r3: [
    ['4 10:00', 'u3', '<p>Treffen wir uns um zwölf in der Kantine?</p>'],
    ['4 10:02', 'u4', '<p>Yes, see you there.</p>'],
    ['4 10:03', 'u1', '<p>Bin dabei.</p>'],
  ],
  r4: [['5 17:15', 'u5', '<p>Lea hat nächste Woche Geburtstag... wer besorgt den Kuchen? Ach, falscher Chat. 😅</p>']],
  r5: [
    ['30 10:10', 'u6', '<p>Danke für die gute Zusammenarbeit, heute ist mein letzter Tag.</p>'],
    ['30 10:30', 'u4', '<p>All the best, Paul! Stay in touch.</p>'],
  ],
}

/**
 * Ids and quotes are settled in the order of the rows, before the sort, so sorting can't change
 * what a quote points to. The first row of g1 becomes `g1m0`.
 */
function toMessages(groupId: Id, rows: Row[]) {
  const messages: ChatMessage[] = []
  // `quotes` is taken out here so that the bare index doesn't end up in the message; the default
  // `{}` serves rows with three elements.
  for (const [when, userId, content, { quotes, ...more } = {}] of rows) {
    // The row's extras are spread last and so win over the defaults: a picture replaces TEXT, a
    // system line replaces false.
    const message: ChatMessage = {
      id: `${groupId}m${messages.length}`,
      userId,
      content,
      messageType: 'TEXT',
      systemMessage: false,
      creationDate: moment(when),
      ...more,
    }
    // Compared with undefined because 0 is a valid index. Only rows above are in `messages` yet,
    // so an index that points further down finds nothing and the message goes without a quote.
    const quoted = quotes === undefined ? undefined : messages[quotes]
    if (quoted) message.quote = quoteOf(quoted)
    messages.push(message)
  }
  // just after midnight "two hours ago" can lie before yesterday's last line
  return messages.sort((a, b) => a.creationDate - b.creationDate)
}

/** The one chat of the second organisation. */
export function addHafenwerkChat(tenant: Tenant) {
  const rows: Row[] = [
    ['2 10:05', 'u1', '<p>Die neue Drehbank ist da! Wer möchte zur Einweisung kommen?</p>'],
    ['2 10:20', 'u4', '<p>Count me in. Is Monday possible?</p>'],
    ['2 10:22', 'u1', '<p>Ja, Montag um neun. Ich trage den Termin ein.</p>'],
  ]
  // The id g1 is used in the other organisation too, but messages are kept per tenant, so the two
  // chats don't mix.
  addMessages(tenant, 'g1', toMessages('g1', rows))
}

export function addChats(tenant: Tenant) {
  for (const [groupId, rows] of Object.entries(chats)) addMessages(tenant, groupId, toMessages(groupId, rows))
}
