/*
 * Checks which fields `bodyFor` leaves out for a server that hasn't said it takes additions, and
 * that the same body goes out untouched once it has.
 */
import { afterEach, expect, it } from 'vitest'
import { additions, bodyFor } from './additions'

// The switch is shared by the module, so a case that turns it on would change the next one.
afterEach(() => void (additions.areTaken = false))

const place = { articleId: 'a1', position: 1 }
it.each([
  // what the app would say, what a server gets that knows no additions
  [{ cmId: '4', name: 'Kitchen' }, { name: 'Kitchen' }],
  [
    { cmId: 4, systemMessage: false },
    { cmId: 4, systemMessage: false },
  ],
  [
    { id: 'c1', lastModified: 'now' },
    { id: 'c1', lastModified: 'now' },
  ],
  [{ enabled: true, lastModified: 'now' }, { enabled: true }],
  [{ channelArticleOrders: [{ ...place, lastModified: 'now' }] }, { channelArticleOrders: [place] }],
  [{ custom1: 'A', fieldsCreatedAt: { 1: 'now' } }, { custom1: 'A' }],
  [
    { formId: 'f1', flowState: 'L1', actionType: 'ACCEPT' },
    { formId: 'f1', actionType: 'ACCEPT' },
  ],
  [
    { id: 'f1', flowState: 'L1' },
    { id: 'f1', flowState: 'L1' },
  ],
  [
    [null, 'text', 0],
    [null, 'text', 0],
  ],
  [undefined, undefined],
])('%o is sent as %o to servers that know no additions, and whole to others', (body, plain) => {
  expect(bodyFor(body)).toEqual(plain)
  additions.areTaken = true
  // `toBe` asks for the same object: nothing is copied when additions are taken.
  expect(bodyFor(body)).toBe(body)
})
