/*
 * Checks how the address of a link decides the way it shows, with `OWN` as the app's own origin.
 * The table holds web addresses and some that give nothing; the last test changes the platform for
 * one of them.
 */
import { expect, test, vi } from 'vitest'
import { Config } from '@/shell/config'
import { displayOf } from './display'

const OWN = 'https://app.example'
const LIMITS = 'allow-scripts allow-forms allow-popups'
const ALL = `allow-same-origin ${LIMITS} allow-downloads allow-popups-to-escape-sandbox`

test.each([
  ['https://port.example/plan', { kind: 'page', sandbox: ALL }],
  ['https://port.example/plan.pdf', { kind: 'page', sandbox: undefined }],
  // Not a file by its name, so that it gets no more rights.
  ['https://port.example/page?file=plan.pdf', { kind: 'page', sandbox: ALL }],
  // What lies on our own server may not act for the user.
  [`${OWN}/files/page`, { kind: 'page', sandbox: LIMITS }],
  [`${OWN}/files/page.pdf`, { kind: 'link' }],
  ['http://port.example', { kind: 'link' }],
  ['https://www.facebook.com/port', { kind: 'facebook' }],
  ['https://port.example/?to=https://www.facebook.com/port', { kind: 'page', sandbox: ALL }],
  ['https://twitter.com/port', { kind: 'twitter' }],
  ['javascript:alert(document.cookie)', undefined],
  ['data:text/html,<script>alert(1)</script>', undefined],
  ['/files/page', undefined],
  ['', undefined],
])('%s', (address, expected) => {
  // `toEqual` takes an undefined key as missing, so the PDF row with `sandbox: undefined` fits a
  // result without that key.
  expect(displayOf(address, OWN)).toEqual(expected && { ...expected, url: address })
})

test('the Android app leaves PDF files to other apps', () => {
  // On other platforms the same address gives `page`, as in the table.
  vi.spyOn(Config.OS, 'isAndroid', 'get').mockReturnValue(true)
  expect(displayOf('https://port.example/plan.pdf', OWN)?.kind).toBe('link')
})
