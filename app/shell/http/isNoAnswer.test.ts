/*
 * Gives isNoAnswer empty JSON answers with status 200: a read counts as cut off unless a length of
 * 0 was announced, a change only when more than 20 was.
 */
import { expect, test } from 'vitest'
import type { Answer } from './http'
import { isNoAnswer } from './isNoAnswer'

const JSON_TYPE = { 'content-type': 'application/json' }

test.each<[title: string, method: string, data: string, headers: Record<string, string>, isNone: boolean]>([
  ['a record that was cut off', 'GET', '', JSON_TYPE, true],
  ['a change whose answer was cut off', 'PUT', '', { ...JSON_TYPE, 'content-length': '512' }, true],
  ['a change with nothing to answer', 'PUT', '', { ...JSON_TYPE, 'content-length': '0' }, false],
  ['the same in pieces', 'POST', '', JSON_TYPE, false],
  ['the same compressed', 'DELETE', '', { ...JSON_TYPE, 'content-length': '20' }, false],
])('%s', (_title, method, data, headers, isNone) => {
  // Without a length, `Number(undefined)` is NaN and never above 20, so the change in pieces
  // passes.
  const answer = { data, headers, status: 200, config: { method, url: '/service/x' } }
  expect(isNoAnswer(answer as unknown as Answer)).toBe(isNone)
})
