/*
 * Supplies the posts of channels c2, c3 and c4, keyed by channel id so that each list can be
 * handed to `addPosts` with its channel. The pinboard posts have an empty heading and a single
 * language, and get their `simplePost` flag in one place, where `otherPosts` copies them. That
 * copy sets `more` as a whole, so a `more` written into a single pinboard post would be replaced.
 * The handbook comes from packed rows, the two posts of c4 are written out. User ids and picture
 * names are only references, looked up when the posts are added.
 */
import { inBoth, people, text, type DemoPost } from './posts'

/** Posts that were written with the short editor, which has no headings. */
const pinboard = (): DemoPost[] => [
  {
    id: 'c2a1',
    when: '13 18:20',
    by: 'u4',
    texts: { en: text('', 'Giving away a solid desk, 160 × 80 cm. You would have to fetch it in Altona.') },
    likes: 'u2 u3',
    comments: [
      ['10 17:25', 'u5', 'Den nehme ich gern! Passt dir Samstag?'],
      ['10 18:02', 'u4', 'Saturday is perfect.', 'u5'],
    ],
  },
  {
    id: 'c2a4',
    when: '2 12:10',
    by: 'u5',
    texts: { de: text('', 'Wer fährt am Freitag nach Berlin und hat noch einen Platz frei? Ich bringe Kekse mit.') },
    likes: people(3),
    comments: [['2 12:31', 'u2', 'Ich, um 15 Uhr ab Tor 2.', 'u5']],
  },
  {
    id: 'c2a3',
    when: '5 08:05',
    by: 'u21',
    texts: {
      de: text('', 'Suche eine Wohnung in Hamburg, zwei Zimmer, gern nah am Wasser. Für jeden Hinweis dankbar!'),
    },
  },
  {
    id: 'c2a2',
    when: '8 16:50',
    by: 'u3',
    texts: {
      de: text('', 'Der Lauftreff startet heute um 18 Uhr an der Nordrampe: sieben Kilometer, gemütliches Tempo.'),
    },
    likes: `u4 ${people(5)}`,
  },
]

/**
 * Each row holds just the four fields that `inBoth` reads: heading and text in German, then both
 * in English. Number, moment and position come from the place in the array, so moving a row
 * changes its id as well as its position. The list is built once, when the module loads, and
 * shared by all calls of `otherPosts`.
 */
const handbook = [
  'Die ersten Tage | Ausweis am Empfang abholen, Spind aussuchen, Sicherheitsrunde mit der Schichtleitung gehen. Für alles andere gibt es eure Patin oder euren Paten. | Your first days | Fetch your badge at reception, choose a locker, take the safety round with your shift leader. Your mentor helps with everything else.',
  'Arbeitszeit und Urlaub | Urlaub beantragt ihr in der App unter Formulare, am besten vier Wochen vorher. Überstunden gleicht ihr im selben Quartal aus. | Working hours and holidays | Ask for holidays in the app under Forms, ideally four weeks ahead. Overtime is taken as time off within the same quarter.',
  'Krank? | Ruft vor Schichtbeginn die Leitstelle an. Ab dem vierten Tag brauchen wir eine Bescheinigung. Und dann: Gute Besserung! | Ill? | Call the control room before your shift begins. From the fourth day on we need a certificate. And then: get well soon!',
  'Sicherheit auf dem Gelände | Helm, Weste und Schuhe trägt jeder, auch für fünf Minuten. Unter schwebender Last steht niemand. Notruf intern: 112, danach die Leitstelle. | Safety on site | Everybody wears helmet, vest and boots, even for five minutes. Nobody stands under a hanging load. In an emergency call 112, then the control room.',
  'Wer hilft wobei? | IT: Jonas Öztürk. Räume und Schlüssel: Empfang. Lohn und Verträge: Personalabteilung. Alles, was sonst nirgends passt: Mara Lindt. | Who helps with what? | IT: Jonas Öztürk. Rooms and keys: reception. Pay and contracts: human resources. Whatever fits nowhere else: Mara Lindt.',
].map((row, index): DemoPost => {
  // The first row becomes c3a1 with the moment '80 10:00' and position 1, the fifth c3a5 with '76
  // 10:00' and position 5, so each chapter is dated a day after the one before it. `addPosts`
  // spreads `more` over the defaults of a new post, which puts the position in place before
  // `renumber` runs for the channel.
  return {
    id: `c3a${index + 1}`,
    when: `${80 - index} 10:00`,
    by: 'u1',
    texts: inBoth(row),
    more: { position: index + 1 },
  }
})

/** Posts of the channels besides the news, newest first. */
export const otherPosts = (): Record<string, DemoPost[]> => ({
  c2: pinboard().map((post) => ({ ...post, more: { simplePost: true } })),
  c3: handbook,
  c4: [
    {
      id: 'c4a2',
      when: '11 11:00',
      by: 'u1',
      picture: 'evening-ship',
      texts: inBoth(
        'Tellimora Demo erneuert Kai 4 | Hamburg. Die Spundwand des 1974 gebauten Kais wird auf 380 Metern Länge ersetzt. Der Betrieb läuft während der Bauzeit weiter. Die Fertigstellung ist in einem Jahr geplant. | Tellimora Demo renews quay 4 | Hamburg. The sheet piling of the quay, built in 1974, is being replaced over a length of 380 meters. Work at the terminal goes on meanwhile. The quay is to be finished in a year.',
      ),
      more: { publicEnabled: true },
    },
    {
      id: 'c4a1',
      when: '58 11:00',
      by: 'u1',
      texts: inBoth(
        'Landstrom für alle Liegeplätze | Hamburg. Schiffe können ihre Motoren ab sofort an allen sechs Liegeplätzen abstellen. | Shore power at every berth | Hamburg. From now on ships can switch off their engines at all six berths.',
      ),
      more: { publicEnabled: true },
    },
  ],
})
