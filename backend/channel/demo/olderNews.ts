/*
 * Builds the earlier posts of the news channel as plain data, from day 19 back to day 172. Posts
 * with pictures, comments or flags are written out as objects, while the nine plainest are packed
 * rows that are unpacked once, when the module loads, and spread in at the end. Nothing here
 * touches a tenant: `addPosts` later resolves the moments, like lists and pictures of such
 * objects. Gallery ids like cd1 have to match the list in postFiles.ts, and picture names a jpg
 * that is loaded there. `addMorePosts` carries on from day 173, just behind the last row.
 */
import { inBoth, people, text, type DemoPost } from './posts'

/** Number, moment and writer, then heading and text in both languages. */
const short = [
  '9 | 68 09:00 | u2 | Neue Telefonanlage | Am Wochenende ziehen alle Nummern um. Eure Durchwahl bleibt. | New phone system | All numbers move at the weekend. Your extension stays the same.',
  '8 | 75 09:00 | u3 | Danke fürs Mitmachen | 61 von euch haben an der Umfrage teilgenommen. Die Ergebnisse besprechen wir in den Teams. | Thank you for taking part | 61 of you answered our survey. The teams will talk about the results.',
  '7 | 83 09:00 | u2 | Büro Wien ist umgezogen | Ihr findet die Kolleginnen und Kollegen jetzt in der Ringgasse 5, dritter Stock. | The Vienna office has moved | You now find our colleagues at Ringgasse 5, third floor.',
  '6 | 91 09:00 | u2 | Sichere Passwörter | Drei Wörter, eine Zahl, ein Zeichen: So merkt ihr es euch, und sonst niemand. | Safe passwords | Three words, a number, a sign: easy for you, hard for everybody else.',
  '5 | 104 09:00 | u3 | Bücherregal im Foyer | Nehmt eins mit, stellt eins hinein. | Bookshelf in the foyer | Take one, leave one.',
  '4 | 118 09:00 | u2 | Winterdienst | Bei Glätte streuen wir zuerst die Wege zu den Toren. | Winter service | When it is icy we grit the paths to the gates first.',
  '3 | 133 09:00 | u3 | Zwanzig Jahre dabei | Herzlichen Glückwunsch an Petra aus der Leitstelle! | Twenty years with us | Congratulations to Petra from the control room!',
  '2 | 150 09:00 | u2 | Sprechstunde der Leitung | Jeden ersten Montag im Monat, ohne Anmeldung. | Open hour with the board | Every first Monday of the month, no appointment needed.',
  '1 | 172 09:00 | u1 | Willkommen in diesem Kanal | Hier lest ihr ab heute, was an unseren Standorten geschieht. | Welcome to this channel | From today you will read here what goes on at our sites.',
].map((row): DemoPost => {
  // Only the three leading fields are taken here. A row splits into seven, and the other four are
  // left to `inBoth`, which gets the whole row and counts from its end. The separator is a bar
  // with a blank on each side, so a text that contains this sequence would shift the fields that
  // `inBoth` picks. The empty defaults keep `when` and `by` strings, as `DemoPost` wants them,
  // even if a row is too short.
  const [number, when = '', by = ''] = row.split(' | ')
  // Row 9 becomes c1a9 with the likes of `people(18)`, row 1 becomes c1a1 with those of
  // `people(2)`, so older posts have fewer. `people` starts from the same users each time, which
  // means that whoever likes post 1 also likes post 9. The ids go on below c1a10 of the written
  // posts. A number that is used twice would lose a post, because `addPosts` stores posts by id
  // and the later one replaces the earlier.
  return { id: `c1a${number}`, when, by, texts: inBoth(row), likes: people(Number(number) * 2) }
})

/**
 * The order counts, because `addPosts` derives the readers from a post's place in the list it
 * gets: at index 0 about 6 of 20 members have read it besides those who like it, from index 9 on
 * 15 of 20. File lists are made for each language in `texts`, so c1a16, which consists of files
 * alone, still needs its two empty texts. The French post c1a14 stands under both languages and
 * names its real one in `languageScore`. Each call gives a new array, but the entries from `short`
 * are the same objects every time.
 */
export const olderNews = (): DemoPost[] => [
  {
    id: 'c1a20',
    when: '19 09:30',
    by: 'u3',
    picture: 'harbour-festival',
    texts: {
      de: text(
        'Das Hafenfest: Kommt alle, und bringt jemanden mit!',
        'Rundfahrten, Musik, Kuchen und zum ersten Mal ein offener Kran: Am Samstag gehört Kai 4 allen, die neugierig sind. Das ganze Programm hängt an diesem Beitrag.',
        'Familien und Nachbarn sind herzlich eingeladen. Der Eintritt ist frei.',
      ),
      en: text(
        'The harbour festival: come along, and bring somebody with you!',
        'Boat trips, music, cake and for the first time an open crane: on Saturday quay 4 belongs to everybody who is curious. You will find the whole program below.',
        'Families and neighbors are very welcome. Entry is free.',
      ),
    },
    files: ['cd1', 'cd2'],
    likes: `u1 u4 u5 ${people(38)}`,
    comments: [['18 08:20', 'u4', 'My kids are already talking about the crane!', 'u3']],
    more: { publicEnabled: true },
  },
  {
    id: 'c1a19',
    when: '22 10:15',
    by: 'u3',
    picture: 'solar-roof',
    texts: inBoth(
      'Unser Dach arbeitet jetzt mit | 1.240 Module auf Halle 1 liefern seit gestern Strom: im Jahr so viel, wie unsere Krane in zwei Monaten verbrauchen. Im Foyer zeigt eine Tafel, was gerade vom Dach kommt. | Our roof has started to work | 1,240 panels on shed 1 have been producing power since yesterday: as much in a year as our cranes use in two months. A screen in the foyer shows what the roof is giving right now.',
    ),
    likes: people(27),
    more: { publicEnabled: true },
  },
  {
    id: 'c1a18',
    when: '24 12:00',
    by: 'u2',
    texts: inBoth(
      'Parkausweise | Die neuen Ausweise liegen am Empfang. Die alten gelten noch bis Monatsende. | Parking permits | The new permits are at reception. The old ones are valid until the end of the month.',
    ),
    likes: people(3),
  },
  {
    id: 'c1a17',
    when: '26 08:45',
    by: 'u2',
    texts: inBoth(
      'Gefunden | Ein Schlüsselbund mit Möwe. Wer ihn vermisst, fragt bei Tor 2. | Found | A bunch of keys with a seagull on it. If it is yours, ask at gate 2.',
    ),
    comments: [['26 09:30', 'u5', 'Meiner! Ich komme gleich vorbei.', 'u2']],
  },
  {
    id: 'c1a16',
    when: '29 11:00',
    by: 'u2',
    texts: { de: text(''), en: text('') },
    files: ['cd4', 'cd6'],
    likes: people(5),
  },
  {
    id: 'c1a15',
    when: '32 09:20',
    by: 'u3',
    picture: 'soup-bowl',
    texts: {
      de: {
        ...text(
          'Die Kantine kocht regional',
          'Gemüse vom Hof in den Marschen, Brot aus der Nachbarschaft und jeden Donnerstag Linsensuppe nach dem Rezept von Ninas Großmutter. Der Preis bleibt, wie er ist.',
        ),
        languageScore: { isoCode639_1: 'de' },
      },
    },
    likes: `u5 ${people(22)}`,
    comments: [['32 12:40', 'u5', 'Oma ist sehr stolz. 🥣', people(15)]],
  },
  {
    id: 'c1a14',
    when: '36 14:30',
    by: 'u2',
    texts: Object.fromEntries(
      ['de', 'en'].map((language) => [
        language,
        {
          ...text(
            'Visite de nos partenaires du Havre',
            'Douze collègues du port du Havre passeront deux jours avec nous. Ils souhaitent découvrir notre atelier et parler de l’électricité à quai. Un déjeuner commun est prévu mercredi à midi.',
          ),
          languageScore: { isoCode639_1: 'fr' },
        },
      ]),
    ),
    likes: 'u10',
  },
  {
    id: 'c1a13',
    when: '40 07:10',
    by: 'u3',
    picture: 'night-shift',
    texts: {
      de: text(
        'Nachts um drei an Kai 4',
        'Wenn die Stadt schläft, wird es hier erst richtig hell. Wir haben die Nachtschicht eine Runde lang begleitet: mit Thermoskanne, Funkgerät und sehr viel Respekt.',
        'Was uns am meisten überrascht hat? Wie leise so ein Hafen sein kann, wenn alle wissen, was sie tun.',
      ),
      en: text(
        'Three in the morning at quay 4',
        'When the town goes to sleep, the lights come on here. We joined the night shift for one round: with a flask, a radio and a great deal of respect.',
        'What surprised us most? How quiet a port can be when everybody knows what they are doing.',
      ),
    },
    likes: `u4 u14 ${people(35)}`,
  },
  {
    id: 'c1a12',
    when: '47 10:00',
    by: 'u2',
    texts: inBoth(
      'Diensträder | Ab sofort könnt ihr Fahrräder über den Betrieb leasen. Fragen beantwortet die Personalabteilung. | Company bikes | You can now lease a bicycle through the company. Ask human resources for the details.',
    ),
    likes: people(11),
  },
  {
    id: 'c1a11',
    when: '53 09:00',
    by: 'u2',
    texts: inBoth(
      'Erste Hilfe | Im nächsten Kurs sind noch vier Plätze frei. Er dauert einen Tag und zählt als Arbeitszeit. | First aid | There are four places left in the next course. It takes a day, which counts as working time.',
    ),
  },
  {
    id: 'c1a10',
    when: '61 08:30',
    by: 'u3',
    picture: 'tug-morning',
    texts: inBoth(
      'Schlepper »Elfriede« fährt jetzt elektrisch | Nach 31 Jahren mit Diesel hat unsere Dienstälteste einen neuen Antrieb bekommen. Sie zieht so kräftig wie zuvor, aber man hört nur noch die Möwen. | Tug “Elfriede” goes electric | After 31 years on diesel, the oldest member of our fleet has a new engine. She pulls as hard as ever, but all you hear are the gulls.',
    ),
    likes: `u1 u2 ${people(29)}`,
    more: { publicEnabled: true },
  },
  ...short,
]
