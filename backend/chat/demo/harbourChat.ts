/*
 * Holds one long demo chat as a list of rows, which `toMessages` turns into stored messages with
 * ids and dates. Spoken lines are written out as tuples. What happened in the group goes through
 * `event`, which fills in a complete notice, and `line`, which packs it into the same JSON text
 * that live system messages carry. The place of a row counts, because `quotes` is a zero-based
 * index into this list, system lines included: the answer at index 8 quotes 7, the question about
 * the harbour office. A row put in or taken out shifts the targets of the quotes after it.
 */
import type { Id } from '@/shell/records'
import type { ChatMessage } from '@/group/Group'
import { systemLine, type EventNotice, type SystemMessage } from '../systemMessages'

/** The moment, the writer, the text, and whatever else a message has. `quotes` names the line that it answers. */
export type Row = [when: string, userId: Id, content: string, more?: Partial<ChatMessage> & { quotes?: number }]

/**
 * The defaults come first and `more` is spread last, so a row names just what differs from an
 * event that neither is nor was a poll. The default `u1` also decides who writes the line, because
 * `causeOf` takes `lastModifiedBy` as the writer: the event lines below all come from u1, and
 * another author has to be passed in `more`. No date is filled in, which `EventNotice` allows.
 */
const event = (id: Id, name: string, more: Partial<EventNotice> = {}): EventNotice => ({
  id,
  name,
  lastModifiedBy: 'u1',
  fromVote: false,
  openVote: false,
  ...more,
})
/**
 * Turns a system message into a row, with the kind and its value kept together as JSON in the
 * place of the text. GROUP_TRASHED with `lastModifiedBy` u3 gives the writer `u3`, the content
 * `{"type":"GROUP_TRASHED","value":{"lastModifiedBy":"u3"}}` and `{ systemMessage: true }` as the
 * fourth element.
 */
const line = (when: string, message: SystemMessage): Row => {
  // `systemLine` also returns a `messageType`, which can be left out here: it is TEXT, and
  // `toMessages` gives that to each row that names no other type.
  const { userId, content, systemMessage } = systemLine(message)
  // The flag has to travel in the fourth element, because `toMessages` first sets `systemMessage`
  // to false and then lets the row's extras override it. Without it the JSON would count as the
  // user's own words, which others could quote and the user could delete.
  return [when, userId, content, { systemMessage }]
}
/**
 * An event whose poll is still running. The rows for e1 and e90 share this object, but `event`
 * spreads it into a new notice, so no row changes it for another. Once a poll is settled
 * `fromVote` stays true and `openVote` is false again, as in the row for e4, which therefore
 * passes `fromVote` alone.
 */
const poll = { fromVote: true, openVote: true }

/** Everything that a chat can show. The newest lines are unread for u4. */
export const harbourChat: Row[] = [
  [
    '380 16:42',
    'u1',
    '<p>Willkommen im Projekt Kai 4! Hier läuft ab jetzt alles zusammen: Termine, Fotos, Unterlagen.</p>',
  ],

  line('9 08:01', { type: 'GROUP_TRASHED', value: { lastModifiedBy: 'u3' } }),
  ['9 08:04', 'u3', '<p>Ups, falscher Knopf. Der Support hat die Gruppe wiederhergestellt, es fehlt nichts. 🙈</p>'],
  ['9 08:10', 'u2', '<p>Danke fürs schnelle Reparieren!</p>'],
  [
    '9 09:15',
    'u1',
    '<p>Guten Morgen zusammen, diese Woche stehen <strong>drei Dinge</strong> an:</p><ul><li>Angebot für die Spundwand prüfen</li><li>Zufahrt mit dem Hafenamt klären</li><li>Fotos vom Bestand machen</li></ul>',
  ],
  ['9 09:18', 'u5', '<p>Die Fotos übernehme ich.</p>'],
  ['9 09:19', 'u5', '<p>Ab Mittwoch soll das Licht besser sein.</p>'],
  ['9 10:02', 'u4', '<p>I can talk to the harbour office. Does anybody have a contact there?</p>'],
  ['9 10:05', 'u3', '<p>Frau Petersen, petersen@hafenamt.example, sie ist sehr hilfsbereit.</p>', { quotes: 7 }],
  ['9 10:06', 'u4', '<p>👍</p>'],

  line('8 08:30', { type: 'EVENT_NEW', value: event('e1', 'Team evening', poll) }),
  ['8 08:45', 'u2', '<p>Ich habe abgestimmt. Donnerstag wäre mir am liebsten.</p>'],
  line('8 09:20', {
    type: 'EVENT_UPDATED_VOTE',
    value: event('e1', 'Team evening', { ...poll, personalNote: 'Es gibt jetzt einen zweiten Ort zur Auswahl.' }),
  }),
  [
    '8 11:31',
    'u4',
    '<p>The harbour office is fine with the new access road. They need the plan by Friday: https://hafenamt.example/antrag?nr=4711</p>',
  ],
  ['8 11:40', 'u1', '<p>Perfekt, danke Tom!</p>'],
  ['8 14:12', 'u3', '<p>Der Plan ist fast fertig, ich schicke ihn morgen früh raus.</p>'],
  ['8 14:13', 'u4', '<p>Great, no rush.</p>'],

  ['7 07:55', 'u3', '<p>Plan ist raus. ✅</p>'],
  line('7 09:00', { type: 'EVENT_FINALIZED', value: event('e3', 'Site visit at quay 4') }),
  ['7 09:02', 'u1', '<p>Bitte tragt euch für die Begehung ein, ich muss die Helme bestellen.</p>'],
  ['7 09:30', 'u5', 'gp11', { messageType: 'IMAGE' }],
  ['7 09:31', 'u5', '<p>So sieht es heute aus.</p>'],
  ['7 09:40', 'u2', '<p>Wow, was für ein Himmel!</p>', { quotes: 20 }],
  line('7 16:20', {
    type: 'EVENT_UPDATED_FINALIZED',
    value: event('e3', 'Site visit at quay 4', { personalNote: 'Treffpunkt ist jetzt Tor 2.' }),
  }),

  ['6 08:30', 'u1', 'gd1', { messageType: 'DOCUMENT' }],
  ['6 08:33', 'u1', '<p>Das müssen alle vor dem ersten Einsatz gelesen haben.</p>'],
  ['6 08:50', 'u2', '<p>Gelesen. Regel 3 gilt auch für Besucher?</p>'],
  ['6 08:52', 'u1', '<p>Ja, für alle ohne Ausnahme.</p>', { quotes: 26 }],
  [
    '6 13:05',
    'u15',
    '<p>Bonjour à tous, le fournisseur confirme la livraison des palplanches pour lundi matin.</p>',
    { languageScore: { isoCode639_1: 'fr' } },
  ],
  ['6 13:20', 'u4', '<p>Merci! Who takes the delivery?</p>'],
  ['6 13:22', 'u5', '<p>Ich bin ab sieben vor Ort.</p>'],

  [
    '5 11:20',
    'u3',
    '<p>Hier die Checkliste für die Übergabe und zwei Bilder vom letzten Mal.</p>',
    { documentEmbeddedGalleryIds: ['gd2'], imageEmbeddedGalleryIds: ['gp9', 'gp10'] },
  ],
  ['5 11:45', 'u4', '<p>Thanks, Lea. Item 3 is missing the signature of the harbour office.</p>'],
  ['5 11:47', 'u3', '<p>Gut gesehen, ergänze ich.</p>'],
  line('5 15:00', {
    type: 'EVENT_CANCELED',
    value: event('e8', 'Crane training', { personalNote: 'Der Trainer ist krank, neuer Termin folgt.' }),
  }),
  line('5 15:02', { type: 'EVENT_DELETED', value: event('e91', 'Lunch with the suppliers') }),
  ['5 15:10', 'u2', '<p>Schade, gute Besserung an ihn!</p>'],

  ['4 07:50', 'u5', '<p>Die Barge ist da! 🚢</p>', { documentEmbeddedGalleryIds: ['gd3', 'gd4'] }],
  ['4 07:58', 'u1', '<p>Großartig, pünktlich auf die Minute.</p>'],
  ['4 08:05', 'u4', 'gp12', { messageType: 'IMAGE' }],
  [
    '4 09:12',
    'u2',
    '<p>Unsere Agentur hat diesen Schnipsel für die Webseite geschickt. Was macht der?</p><p><img src="missing.png" onerror="document.title=\'broken into\'"><script>document.title=\'broken into\'</script></p>',
  ],
  ['4 09:20', 'u3', '<p>Bitte nicht einbauen, ich frage die IT.</p>'],
  ['4 12:00', 'u1', 'gdgone', { messageType: 'DOCUMENT' }],
  ['4 12:04', 'u1', '<p>Die Datei war veraltet, ich habe sie wieder gelöscht.</p>'],
  line('4 16:30', { type: 'EVENT_CANCELED', value: event('e90', 'Bowling', poll) }),
  line('4 16:31', { type: 'EVENT_DELETED', value: event('e90', 'Bowling', poll) }),

  ['3 08:15', 'u4', '<p>Morning! The crane is booked from Monday to Wednesday.</p>'],
  ['3 08:16', 'u4', '<p>They want a named contact for each day.</p>'],
  ['3 08:30', 'u5', '<p>Montag ich, Dienstag Lea, Mittwoch Jonas?</p>'],
  ['3 08:31', 'u2', '<p>Passt.</p>'],
  [
    '3 15:05',
    'u2',
    '<p>Zum Reinhören: das Interview mit der Hafenkapitänin.</p>',
    { documentEmbeddedGalleryIds: ['gd5'] },
  ],

  [
    '2 10:20',
    'u3',
    '<p>Kurzer Stand zum Budget:</p><ol><li>Spundwand: im Rahmen</li><li>Zufahrt: <em>etwas günstiger</em></li><li>Kran: zwei Tage mehr als geplant</li></ol>',
  ],
  ['2 10:41', 'u1', '<p>Danke, das kriegen wir hin.</p>'],
  line('2 14:00', { type: 'EVENT_FINALIZED', value: event('e4', 'Harbour tour by boat', { fromVote: true }) }),
  ['2 17:40', 'u3', 'gd6', { messageType: 'VOICE' }],

  ['1 09:05', 'u1', '<p>Morgen kommt die Presse vorbei. Wer hat Lust, ein paar Sätze zu sagen?</p>'],
  ['1 09:11', 'u4', '<p>Happy to help, if English is fine.</p>', { quotes: 55 }],
  ['1 09:12', 'u1', '<p>Sogar sehr gut, danke!</p>'],
  ['1 16:48', 'u4', '<p>Done for today. See you tomorrow at gate 2.</p>'],

  ['170', 'u5', '<p>Der Beton für morgen ist bestellt.</p>'],
  ['165', 'u2', '<p>Sehr gut. Kommt er vor oder nach der Pause?</p>'],
  ['160', 'u5', '<p>Um elf, also davor.</p>', { quotes: 60 }],
  ['74', 'u3', '<p>Tom, kannst du bitte noch einen Blick auf den Lieferschein werfen?</p>'],
  ['31', 'u1', '<p>Die Presse war begeistert, der Artikel erscheint am Wochenende. 🎉</p>'],
  ['12', 'u2', '<p>Glückwunsch an alle!</p>'],
]
