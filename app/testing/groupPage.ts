import { Window } from 'happy-dom'

// For tests with a back end, imported first: a page around them in which the back end still finds Node's own requests
// and answers.
const page = new Window({ url: 'http://localhost/' })
for (const name of Object.getOwnPropertyNames(page)) {
  if (!(name in globalThis)) Object.assign(globalThis, { [name]: page[name as never] })
}
Object.assign(globalThis, { window: page })
