// @vitest-environment node
import { expect, test } from 'vitest'
import { describedCalls, each, shapeOf } from './describedCalls'
import { subjects } from './subjects'
import { editable } from './tenant/tenantRecord'

/** Parameters have names that help the reader of the page. */
const unnamed = (call: string) => call.replace(/:\w+/g, ':')

// Compares in both directions, so that neither a new route nor a removed one leaves the page out
// of date.
test('the page for whoever provides a back end names every call, and no other', () => {
  // Middleware is listed with the method ALL and is no call of its own. A path such as
  // "/:kind{a|b}/" loses its last slash, becomes "/{a,b}" and is then split by each into two
  // calls, as the page's own braces are.
  const answered = subjects.flatMap(({ services }) =>
    Object.entries(services).flatMap(([service, { routes }]) =>
      routes
        .filter(({ method }) => method !== 'ALL')
        .map(
          ({ method, path }) =>
            `${method} ${service}${path.replace(/\/$/, '').replace(/:\w+\{(.*?)\}/g, (_, choices: string) => `{${choices.replaceAll('|', ',')}}`)}`,
        )
        .flatMap(each)
        .map(unnamed),
    ),
  )
  const described = describedCalls.map(({ name }) => unnamed(name))
  expect({
    missing: answered.filter((call) => !described.includes(call)),
    unknown: described.filter((call) => !answered.includes(call)),
    twice: described.filter((call, index) => described.indexOf(call) < index),
  }).toEqual({ missing: [], unknown: [], twice: [] })
})

test('it names every setting of the organisation', () => {
  const described = Object.keys(shapeOf('Organisation').fields ?? {})
  // Checks one direction only: the page may also describe fields that can't be edited.
  expect(Object.keys(editable).filter((name) => !described.includes(name))).toEqual([])
})
