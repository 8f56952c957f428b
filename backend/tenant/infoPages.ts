/*
 * Serves short help and information pages under an organisation's key, and guides as PDF files.
 * The one route looks first among the guides, then among the pages, and refuses whatever is in
 * neither. The words come from the two tables, and the organisation's title is filled in for each
 * call. Pages follow the visitor's language, while a guide has its language fixed by its file
 * name.
 */
import { Hono } from 'hono'
import { html } from 'hono/html'
import { textPage } from '../document/demo/pdf'
import { refuse, type CallEnv } from '../frame/call'
import { webPage } from '../frame/webPage'

type Section = [heading: string, text: string]
/**
 * The title comes first and any number of sections follow, which is what lets the route take a
 * page apart with `[title, ...sections]`.
 */
type Page = [title: string, ...sections: Section[]]

/**
 * The keys are the last part of the address. The type demands both languages for a page, so the
 * route needs no fallback when it picks one.
 */
const pages: Record<string, Record<'de' | 'en', Page>> = {
  help: {
    en: [
      'Help for {organisation}',
      ['Write to somebody', 'Open the menu, choose a chat or group, and write into the field at the bottom.'],
      ['Find what is new', 'The bell in the header lists everything that you have not seen yet.'],
      ['Forgot your password?', 'Choose "Forgot Password?" where you log in. We send you a code for a new one.'],
    ],
    de: [
      'Hilfe für {organisation}',
      ['Jemandem schreiben', 'Im Menü einen Chat oder eine Gruppe wählen und unten in das Feld schreiben.'],
      ['Neues finden', 'Die Glocke in der Kopfzeile zeigt alles, was noch ungelesen ist.'],
      ['Passwort vergessen?', 'Bei der Anmeldung „Passwort vergessen?“ wählen. Dann kommt ein Code für ein neues.'],
    ],
  },
  about: {
    en: [
      'The app of {organisation}',
      ['One place for everybody', 'News, chats, groups, dates and documents, on phones and in the browser.'],
    ],
    de: [
      'Die App von {organisation}',
      ['Ein Ort für alle', 'Neuigkeiten, Chats, Gruppen, Termine und Dokumente, am Telefon und im Browser.'],
    ],
  },
  timetable: {
    en: [
      'Shuttle bus',
      ['Station to gate 2', 'Every 20 minutes from 5:10 a.m. to 10:30 p.m.'],
      ['Gate 2 to quay 4', 'Every 10 minutes, over the north ramp.'],
    ],
    de: [
      'Pendelbus',
      ['Bahnhof – Tor 2', 'Alle 20 Minuten von 5:10 bis 22:30 Uhr.'],
      ['Tor 2 – Kai 4', 'Alle 10 Minuten, über die Nordrampe.'],
    ],
  },
  canteen: {
    en: [
      'Today in the canteen',
      ['Lentil soup', 'With bread from the neighborhood, 3.80 €'],
      ['Vegetable curry', 'With rice, 5.20 €'],
    ],
    de: [
      'Heute in der Kantine',
      ['Linsensuppe', 'Mit Brot aus der Nachbarschaft, 3,80 €'],
      ['Gemüsecurry', 'Mit Reis, 5,20 €'],
    ],
  },
}

const guides: Record<string, string[]> = {
  'port.pdf': [
    'Guide to the port',
    'Gate 1: visitors, reception',
    'Gate 2: lorries, shuttle bus, lost property',
    'Quay 3: store',
    'Quay 4: under renewal, access over the north ramp',
    'Quay 5: workshop',
  ],
  'hafen.pdf': [
    'Wegweiser im Hafen',
    'Tor 1: Besuch, Empfang',
    'Tor 2: Lastwagen, Pendelbus, Fundsachen',
    'Kai 3: Lager',
    'Kai 4: wird erneuert, Zufahrt über die Nordrampe',
    'Kai 5: Werkstatt',
  ],
}

/** The pages that records of the demo organisations lead to, in the visitor's language. */
export const infoPages = new Hono<CallEnv>()

infoPages.get('/:tenantKey/:page', (call) => {
  const { tenantKey, page } = call.req.param()
  const tenant = call.get('tenants').get(tenantKey)
  // Object.hasOwn keeps inherited names out: with a plain lookup, `constructor` would be found on
  // the prototype and count as a guide. The same goes for the pages below.
  if (tenant && Object.hasOwn(guides, page))
    return call.body(textPage(guides[page]!), 200, { 'Content-Type': 'application/pdf' })
  // refuse does not return, so from here on the tenant and the page are known to exist.
  if (!tenant || !Object.hasOwn(pages, page)) refuse(404, 'no such page')
  // Looks only at how the header begins: `de-AT,en;q=0.8` gives German, `en,de;q=0.9` gives
  // English, and so does a missing header.
  const language = /^de/i.test(call.req.header('Accept-Language') ?? '') ? 'de' : 'en'
  const [title, ...sections] = pages[page]![language]
  // The `html` template escapes the strings put into it, so the tables hold plain text, not
  // markup.
  const content = sections.map(
    ([heading, text]) => html`
      <h2>${heading}</h2>
      <p>${text}</p>
    `,
  )
  // The replacement is a function because in a string the characters `$&` would have a special
  // meaning, and a title may contain them. Without a title the key is shown; page titles without
  // the placeholder, such as "Shuttle bus", stay as they are.
  const heading = title.replace('{organisation}', () => tenant.properties.title ?? tenantKey)
  return webPage(call, heading, content, language)
})
