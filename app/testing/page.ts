import { Window } from 'happy-dom'

// Imported before everything else: a page around tests of the "node" environment, in which a back end that runs in the
// same process still finds Node's own requests and answers.
const page = new Window({ url: 'http://localhost/' })
for (const name of Object.getOwnPropertyNames(page)) {
  if (!(name in globalThis)) Object.assign(globalThis, { [name]: page[name as never] })
}
Object.assign(globalThis, { window: page })
