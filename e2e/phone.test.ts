// @vitest-environment node
import { expect, test } from 'vitest'
import { refusal } from './devicePlugins'
import { providePhone, SYSTEMS } from './deviceStandIns'
import { PHONE, useApp } from './support'

const app = useApp('dist-test/device')

test('back closes what lies on top, then leads back, then out of the app', async () => {
  const page = await app.openHome(SYSTEMS.Android)
  let left = 0
  const { tell } = await providePhone(page, { App: { minimizeApp: () => void left++ } })
  await page.reload()
  await page.getByText('Project Harbour').first().click()
  await page.waitForURL(/groupId=g1/)
  await page.getByRole('link', { name: 'Events' }).click()
  await page.getByRole('button', { name: 'New Event', exact: true }).click()
  const menu = page.locator('.q-menu')
  await menu.waitFor()
  await tell('backButton', {})
  await menu.waitFor({ state: 'detached' })
  await page.locator('[id^=header-my-space-button]:visible').click()
  await page.getByRole('dialog').waitFor()

  await tell('backButton', {})
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  expect(page.url()).toContain('groupId=g1')
  await tell('backButton', {})
  await page.waitForURL(/dashboard/)
  expect(left).toBe(0)
  await tell('backButton', {})
  await expect.poll(() => left).toBe(1)
})

test('back leads visitors to their start page, then out of the app', async () => {
  const page = await app.open('', PHONE)
  let left = 0
  const { tell } = await providePhone(page, { App: { minimizeApp: () => void left++ } })
  await page.reload()
  const start = page.getByRole('heading', { name: 'Start', exact: true })
  await page.getByRole('main').getByText('Company calendar').click()
  await start.waitFor({ state: 'hidden' })
  await tell('backButton', {})
  await start.waitFor()
  expect(left).toBe(0)
  await tell('backButton', {})
  await expect.poll(() => left).toBe(1)
})

test('a phone that stops apps is asked about once, when the answer was yes', async () => {
  const page = await app.openHome(PHONE)
  let opened = 0
  await providePhone(page, {
    Autostart: { isAvailable: () => ({ available: true }), openSettings: () => void opened++ },
  })
  await page.reload()
  await page.getByRole('button', { name: 'No, not now.' }).click()
  await page.reload()
  await page.getByRole('button', { name: 'Yes, configure now' }).click()
  await expect.poll(() => opened).toBe(1)
  await page.reload()
  await page.waitForTimeout(4000) // it would have come by then
  expect(await page.getByRole('alertdialog').count()).toBe(0)
  expect(opened).toBe(1)
})

test('a link that starts the app opens', async () => {
  const page = await app.openHome(PHONE)
  await providePhone(page)
  await page.addInitScript(() => (window as any).tellApp('appUrlOpen', { url: 'tellimora://my-events' }))
  // The link's own screen is the slower one.
  await page.route(/assets\/MyEvents-.*js/, async (route) => {
    await page.locator('[data-ready=home]').waitFor()
    await route.continue()
  })
  await page.reload()
  await page.getByRole('heading', { name: 'My upcoming events' }).waitFor()
})

test('an iPhone checks guests in by their tickets', async () => {
  const page = await app.openHome({ as: 'mara', ...SYSTEMS.iOS })
  const scans = ['e4_u3']
  await providePhone(page, {
    CapacitorBarcodeScanner: {
      scanBarcode(options) {
        const needed = ['hint', 'cameraDirection', 'scanOrientation', 'scanButton', 'scanInstructions']
        if (needed.some((name) => options[name] === undefined))
          throw refusal('Scanning parameters are invalid.', 'OS-PLUG-BARC-0008')
        if (!scans.length) throw refusal('The process was cancelled.', 'OS-PLUG-BARC-0006')
        return { ScanResult: scans.shift(), format: 0 }
      },
    },
  })
  await page.goto('about:blank')
  await page.goto(`${app.origin}/#/external/calendar?eventId=e4`)
  await page.getByRole('button', { name: 'QR-Code' }).click()
  await page.getByText('Erfolgreich eingecheckt').waitFor()
})

test.each(['Android', 'iOS'] as const)(
  '%s: a document opens in another app, which may read it there',
  async (system) => {
    const page = await app.openHome(SYSTEMS[system])
    const opened: { filePath: string; contentType: string }[] = []
    const phone = await providePhone(page, { FileOpener: { open: (file) => void opened.push(file) } })
    await page.goto('about:blank')
    await page.goto(`${app.origin}/#/group/documents?groupId=g1`)
    await page.getByText('Safety rules for the quay').click()
    await page.getByText('Open file').click()
    await expect.poll(() => opened).toMatchObject([{ contentType: 'application/pdf' }])
    const { filePath } = opened[0]!
    expect(filePath).toContain(system === 'Android' ? '/EXTERNAL_CACHE/' : '/CACHE/')
    expect(phone.files.get(filePath)!.toString('latin1')).toMatch(/^%PDF/)
  },
)
