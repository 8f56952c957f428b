import { day } from '../../frame/moments'
import { inBoth, people, text, type DemoPost } from './posts'

/** The latest posts of the news channel, newest first; `olderNews` goes on from there. */
export const newsPosts = (): DemoPost[] => [
  {
    id: 'c1a26',
    when: '120',
    by: 'u3',
    picture: 'storm-pier',
    texts: {
      de: text(
        'Sturmwarnung: Kai 4 ist morgen ab 14 Uhr gesperrt',
        'Der Wetterdienst erwartet Böen bis 110 km/h. Die Krane 5 bis 7 werden um 13:30 Uhr gesichert, danach darf niemand mehr auf die Kaikante.',
        'Bitte parkt eure Fahrzeuge heute noch um: Der Parkplatz an der Werkstatt steht bis zur Entwarnung unter Wasser. Der Zugang über die Nordrampe bleibt offen.',
      ),
      en: text(
        'Storm warning: quay 4 is closed tomorrow from 2 p.m.',
        'Gusts of up to 110 km/h are expected. Cranes 5 to 7 will be secured at 1:30 p.m.; nobody may go near the edge of the quay after that.',
        'Please move your cars today: the car park by the workshop will be under water until the all-clear. The way in over the north ramp stays open.',
      ),
    },
    likes: people(9),
    more: { importantEnabled: true },
  },
  {
    id: 'c1a25',
    when: '1 15:30',
    by: 'u3',
    picture: 'evening-ship',
    texts: {
      de: {
        ...text(
          'Erster Anlauf der »Margarethe Osterkamp«',
          '48 Kolleginnen und Kollegen haben in elf Stunden 2.310 Container gelöscht, drei Stunden schneller als geplant. Möglich machte das die neue Einteilung der Kranbrücken, die Jonas Öztürk mit der Frühschicht entwickelt hat.',
          'In zwei Wochen kommt das Schwesterschiff. Wer beim Festmachen dabei sein möchte, findet im Einsatzplan die freien Plätze.',
        ),
        subHeading: 'Um 6:42 Uhr machte das größte Schiff fest, das je an unserem Terminal lag.',
      },
      en: {
        ...text(
          'First call of the “Margarethe Osterkamp”',
          '48 colleagues unloaded 2,310 containers in eleven hours, three hours faster than planned. What made it possible is the new crane schedule that Jonas Öztürk worked out with the early shift.',
          'Her sister ship arrives in two weeks. If you would like to help with the mooring, the schedule shows the free places.',
        ),
        subHeading: 'At 6:42 a.m. the largest ship ever to lie at our terminal was moored.',
      },
    },
    files: ['cd3'],
    likes: `u1 u2 u4 u5 ${people(43)}`,
    comments: [
      ['1 16:10', 'u2', 'Danke! Ohne die Frühschicht wäre das nichts geworden.', `u1 u3 u4 ${people(12)}`],
      ['1 17:05', 'u4', 'What a sight from gate 2! Is there a larger version of the picture?'],
      ['1 17:20', 'u3', 'Liegt in der Gruppe Project Harbour bei den Bildern.', 'u4'],
      [
        '1 18:45',
        'u1',
        'Die Reederei hat gerade angerufen und sich bedankt. Gebe ich hiermit weiter. 👏',
        `u2 u5 ${people(7)}`,
      ],
      ['90', 'u5', 'Heute Abend legt sie wieder ab. Wer kommt mit zum Winken?'],
    ],
  },
  {
    id: 'c1a24',
    when: '3 10:00',
    by: 'u2',
    texts: {
      de: text(
        'Neue Zufahrt: So kommt ihr während des Umbaus zu Kai 4',
        'Seit Montag wird die Spundwand an Kai 4 erneuert. Die Südzufahrt ist deshalb für ein halbes Jahr gesperrt. Alle fahren über die Nordrampe und dann an den Hallen entlang, wie im Plan rot eingezeichnet.',
        '{###-galleryId-cd5 channelId-c1-###}',
        '<h2>Wer wann wo hineinfährt</h2>',
        '<table><tbody><tr><td><strong>Wer</strong></td><td><strong>Tor</strong></td><td><strong>Zeiten</strong></td></tr><tr><td>Beschäftigte</td><td>Tor 2</td><td>rund um die Uhr</td></tr><tr><td>Lieferungen</td><td>Tor 1</td><td>6 bis 18 Uhr</td></tr><tr><td>Besuch</td><td>Tor 2, Anmeldung beim Empfang</td><td>8 bis 17 Uhr</td></tr></tbody></table>',
        '<h2>Bitte beachtet</h2>',
        '<ul><li>Auf dem ganzen Gelände gelten 20 km/h, vor den Hallen Schritttempo.</li><li>Fußgänger nehmen den Weg hinter der Werkstatt, nicht die Fahrbahn.</li><li>Schwerlast über 40 Tonnen meldet sich am Vortag bei der Leitstelle.</li></ul>',
        'Sobald ein Abschnitt fertig ist, öffnen wir die Südzufahrt stundenweise. Das steht dann hier. Danke für eure Geduld!',
      ),
      en: text(
        'New access road: how to reach quay 4 during the works',
        'The sheet piling at quay 4 has been under renewal since Monday, so the southern access is closed for half a year. Everybody drives over the north ramp and then along the sheds, as marked in red on the plan.',
        '{###-galleryId-cd5 channelId-c1-###}',
        '<h2>Who enters where and when</h2>',
        '<table><tbody><tr><td><strong>Who</strong></td><td><strong>Gate</strong></td><td><strong>Hours</strong></td></tr><tr><td>Staff</td><td>Gate 2</td><td>at any time</td></tr><tr><td>Deliveries</td><td>Gate 1</td><td>6 a.m. to 6 p.m.</td></tr><tr><td>Visitors</td><td>Gate 2, sign in at reception</td><td>8 a.m. to 5 p.m.</td></tr></tbody></table>',
        '<h2>Please note</h2>',
        '<ul><li>The limit is 20 km/h everywhere, and walking pace in front of the sheds.</li><li>Pedestrians take the path behind the workshop, not the road.</li><li>Loads over 40 tonnes are announced to the control room the day before.</li></ul>',
        'As soon as a section is finished we will open the southern access for some hours a day. You will read it here. Thank you for your patience!',
      ),
    },
    embedded: ['cd5'],
    likes: people(14),
    comments: [
      ['3 11:30', 'u5', 'Gilt das auch für Fahrräder?'],
      ['3 11:42', 'u2', 'Ja, aber ihr dürft durch den Fußweg schieben.', 'u5'],
    ],
    more: { pinEnabled: true },
  },
  {
    id: 'c1a23',
    when: '4 09:00',
    by: 'u3',
    picture: 'apprentices',
    texts: {
      de: {
        ...text(
          'Sieben auf einen Streich: Willkommen, liebe Azubis!',
          'Aylin, Ben, Chidi, Emma, Jannis, Mehmet und Zoe lernen seit dieser Woche bei uns: vier im Umschlag, zwei in der Werkstatt, eine in der IT. In den ersten drei Monaten sehen sie jede Abteilung von innen.',
          'Wenn sie fragend vor einer Tür stehen: Sagt Hallo und zeigt ihnen, wo der gute Kaffee steht.',
        ),
        teaserText: 'Vier im Umschlag, zwei in der Werkstatt, eine in der IT: Das sind unsere Neuen.',
      },
      en: {
        ...text(
          'Seven new faces: welcome to our apprentices!',
          'Aylin, Ben, Chidi, Emma, Jannis, Mehmet and Zoe have joined us this week: four in cargo handling, two in the workshop, one in IT. During their first three months they will get to know every department.',
          'If you find them puzzled in front of a door, say hello and show them where the good coffee is.',
        ),
        teaserText: 'Four in cargo handling, two in the workshop, one in IT: meet our newcomers.',
      },
    },
    likes: `u1 u4 ${people(31)}`,
    comments: [['4 09:40', 'u1', 'Herzlich willkommen! Mein Büro steht euch immer offen.', people(8)]],
    more: { accentuateEnabled: true, accentuateScheduledEnd: day(3, '18:00') },
  },
  {
    id: 'c1a22',
    when: '5 13:15',
    by: 'u2',
    texts: inBoth(
      'Neue Spinde | Die Schlüssel für die Spinde in Halle 2 liegen ab sofort beim Pförtner. | New lockers | The keys for the lockers in shed 2 are now waiting at the gatehouse.',
    ),
    likes: people(12),
    comments: [['5 14:00', 'u5', 'Endlich! Danke.']],
  },
  {
    id: 'c1a21',
    when: '6 16:40',
    by: 'u3',
    texts: inBoth(
      'Wer hat Lust auf Chor? | Wir proben donnerstags um 17 Uhr im alten Speicher. Noten lesen muss niemand können. | Fancy singing? | Our choir meets on Thursdays at 5 p.m. in the old warehouse. No need to read music.',
    ),
    likes: 'u4',
    more: { showAuthorEnabled: false },
  },
  {
    id: 'c1a27',
    when: '1 11:00',
    by: 'u3',
    texts: inBoth(
      'Inventur im Lager Süd | Drei Tage lang nimmt das Lager Süd nur dringende Lieferungen an. Alles andere geht solange an Halle 1. | Stocktaking in the southern store | For three days the southern store takes urgent deliveries only. Everything else goes to shed 1 meanwhile.',
    ),
    more: { published: false, scheduledEnabled: true, publishedScheduledStart: day(3, '8:00') },
  },
  {
    id: 'c1a28',
    when: '2 17:30',
    by: 'u3',
    texts: {
      de: text('Sommerfest: Ideen gesucht', 'Noch ein Entwurf. Motto? Ort? Wer kümmert sich um die Musik?'),
    },
    more: { published: false },
  },
]
