import { Hono } from 'hono'
import { html } from 'hono/html'
import { refuse, type CallEnv } from '../frame/call'
import { webPage } from '../frame/webPage'

type Section = [heading: string, text: string]
interface Page {
  title(organisation: string): string
  sections: Section[]
}

const pages: Record<string, Record<'de' | 'en', Page>> = {
  help: {
    en: {
      title: (organisation) => `Help for ${organisation}`,
      sections: [
        ['Write to somebody', 'Open the menu, choose a chat or group, and write into the field at the bottom.'],
        ['Find what is new', 'The bell in the header lists everything that you have not seen yet.'],
        ['Forgot your password?', 'Choose "Forgot Password?" where you log in. We send you a code for a new one.'],
      ],
    },
    de: {
      title: (organisation) => `Hilfe für ${organisation}`,
      sections: [
        ['Jemandem schreiben', 'Im Menü einen Chat oder eine Gruppe wählen und unten in das Feld schreiben.'],
        ['Neues finden', 'Die Glocke in der Kopfzeile zeigt alles, was noch ungelesen ist.'],
        ['Passwort vergessen?', 'Bei der Anmeldung „Passwort vergessen?“ wählen. Dann kommt ein Code für ein neues.'],
      ],
    },
  },
  about: {
    en: {
      title: (organisation) => `The app of ${organisation}`,
      sections: [
        ['One place for everybody', 'News, chats, groups, dates and documents, on phones and in the browser.'],
      ],
    },
    de: {
      title: (organisation) => `Die App von ${organisation}`,
      sections: [
        ['Ein Ort für alle', 'Neuigkeiten, Chats, Gruppen, Termine und Dokumente, am Telefon und im Browser.'],
      ],
    },
  },
}

/** The help and information pages that the demo organisations' records name, in the visitor's language. */
export const infoPages = new Hono<CallEnv>()

infoPages.get('/:tenantKey/:page', (call) => {
  const { tenantKey, page } = call.req.param()
  const tenant = call.get('tenants').get(tenantKey)
  if (!tenant || !Object.hasOwn(pages, page)) refuse(404, 'no such page')
  const language = /^de/i.test(call.req.header('Accept-Language') ?? '') ? 'de' : 'en'
  const { title, sections } = pages[page]![language]
  const content = sections.map(
    ([heading, text]) => html`
      <h2>${heading}</h2>
      <p>${text}</p>
    `,
  )
  return webPage(call, title(tenant.properties.title ?? tenantKey), content, language)
})
