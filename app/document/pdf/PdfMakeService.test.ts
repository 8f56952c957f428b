/*
 * Checks PDF files as they are really written, and how their text is prepared before. The first
 * tests run the actual writer with the real fonts, read from disk in place of the server, and look
 * into the bytes or at the name of the download. The last ones call `withDrawnText` directly and
 * compare the content it returns, with a canvas that merely records what is drawn.
 */
import { readFile } from 'node:fs/promises'
import { beforeEach, expect, test, vi } from 'vitest'
import { http } from '@/shell/http/http'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { withDrawnText } from './drawnText'
import { PdfMakeService } from './PdfMakeService'
import { answerWith } from '@/testing/answerWith'

const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg=='
/**
 * These two spies stay for the whole file; the counts of their calls start anew with each test.
 */
const notices = {
  hide: vi.spyOn(NotificationFactory, 'hide').mockReturnValue(),
  unexpectedError: vi.spyOn(NotificationFactory, 'unexpectedError').mockReturnValue(undefined),
}

beforeEach(() => {
  // Clears the recorded calls but keeps the replaced behaviour, so `toHaveBeenCalledOnce` counts
  // within one test.
  vi.clearAllMocks()
  vi.spyOn(NotificationFactory, 'showWithSpinner').mockReturnValue(undefined as never)
  vi.spyOn(TenantConfigurationService, 'getTenantProperties').mockReturnValue({ primaryColor: '#0a6c74' })
  // The fonts come from the app's own server.
  vi.spyOn(http, 'get').mockImplementation(async (url) =>
    answerWith(new Blob([await readFile(`.${new URL(url).pathname}`)])),
  )
})

test('writes a file with pictures, styles and its own fonts', async () => {
  const content = [
    { image: 'logo', fit: [65, 65] as [number, number] },
    { table: { body: [[{ text: 'Größe', style: 'tableHeader' }]] } },
  ]
  const pdf = await PdfMakeService.generatePdf(content, { logo: PIXEL }, 'Größe: a/b', true)
  // Latin-1 turns every byte into exactly one character, so the binary file can be searched like a
  // text.
  const text = new TextDecoder('latin1').decode(await pdf.arrayBuffer())
  expect(pdf).toMatchObject({ name: 'Größe: a/b.pdf', type: 'application/pdf' })
  expect(text).toMatch(/^%PDF-/)
  // A4 in points, with the long side across: the last argument, `true`, asked for landscape.
  expect(text).toMatch(/MediaBox \[0 0 841.89 595.28\]/)
  expect(text).toMatch(/\/Subtype \/Image/)
  expect(text).toMatch(/Roboto-Medium/)
  expect(text).toMatch(/\/DisplayDocTitle true/)
  expect(text).toMatch(/\/Lang \(en\)/)
  expect(notices.hide).toHaveBeenCalledOnce()
})

test('a picture that is missing ends the spinner with an error', async () => {
  // The failure is expected here, so its report is kept out of the test's output.
  vi.spyOn(console, 'error').mockReturnValue()
  await expect(PdfMakeService.generatePdf([{ image: 'logo' }], {}, 'a')).rejects.toBeDefined()
  expect(notices.unexpectedError).toHaveBeenCalledOnce()
})

test('a download gets a name that every system takes', async () => {
  const names: string[] = []
  // A plain function, since `this` has to be the link that was clicked.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    names.push(this.download)
  })
  await PdfMakeService.generateAndDownloadPdf(['text'], {}, 'Größe: a/b')
  // Colon, space and slash each become an underscore, hence two in a row, while "ö" and "ß" stay
  // as letters.
  expect(names).toEqual(['Größe__a_b.pdf'])
})

test('addresses can be tapped, alone and within a text', () => {
  const link = (href: string, text = href) => ({ text, link: href, decoration: 'underline' })
  const site = link('https://x.org/a')
  // The full stop after the address isn't part of the link, bold type is kept on it, and "z.B.
  // 3.5" comes back unchanged although it has dots.
  const texts = ['See https://x.org/a.', { text: ['Help: ', { text: 'a@x.org', bold: true }] }, 'z.B. 3.5']
  expect(withDrawnText(texts, 300, {})).toEqual([
    { text: [{ text: 'See ' }, site, { text: '.' }] },
    { text: [{ text: 'Help: ' }, { ...link('mailto:a@x.org', 'a@x.org'), bold: true }] },
    'z.B. 3.5',
  ])
})

test('lines with signs that the fonts lack are drawn, all others stay text', () => {
  const drawn: string[] = []
  const context = {
    scale: () => undefined,
    fillRect: () => undefined,
    getImageData: () => ({ data: [] }),
    // Every character is 10 wide, except for one direction mark, which takes no room. A width of
    // 300 thus holds 30 characters.
    measureText: (line: string) => ({ width: line.replace('\u200e', '').length * 10 }),
    fillText: (text: string) => void drawn.push(text),
  }
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(context as never)
  vi.spyOn(HTMLCanvasElement.prototype, 'toDataURL').mockReturnValue(PIXEL)
  const text = 'Wear a helmet ⚠️ on the quay\n\u200e\nGru\u0308ße'
  const cell = { text, style: 'tableHeader' }
  const [above, table] = withDrawnText(
    ['z.\u202fB. Grü\u00adße\u200b', { table: { body: [[cell, 'Żółć Ελλάδα']] } }],
    300,
    {},
  ) as [string, { table: { body: unknown[][] } }]
  withDrawnText('الحافلة عند Markt ١٢', 150, {})
  // The Arabic text has 20 characters, and 150 holds 15, so it breaks into two lines. Each starts
  // with a mark that sets its direction from right to left.
  expect(drawn).toEqual(['⚠️ on the quay', '\u2067الحافلة عند ', '\u2067Markt ١٢'])
  // The part to draw has 14 characters, two of them for the warning sign, which gives the width of
  // 140.
  const lines = [
    { text: 'Wear a helmet ', noWrap: true },
    { image: PIXEL, width: 140 },
  ]
  expect([above, ...table.table.body[0]!]).toEqual([
    'z.\u00a0B. Grüße',
    { style: 'tableHeader', stack: [...lines, ' ', 'Grüße'] },
    'Żółć Ελλάδα',
  ])
})
