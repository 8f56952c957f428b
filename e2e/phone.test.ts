// @vitest-environment node
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { messagesOf } from '../backend/chat/messages'
import { setPicture } from '../backend/document/ownPictures'
import { formsOf } from '../backend/form/forms'
import { refusal } from './devicePlugins'
import { providePhone, SYSTEMS } from './deviceStandIns'
import { PHONE, useApp, settings } from './support'

const app = useApp('dist-test/device')

test('back closes what lies on top, then leads back, then out of the app', async () => {
  const page = await app.openHome({ ...SYSTEMS.Android, as: 'lea' })
  let left = 0
  const { tell } = await providePhone(page, { App: { minimizeApp: () => void left++ } })
  await page.reload()
  await page.getByText('Project Harbour').first().click()
  await page.waitForURL(/groupId=g1/)
  await page.getByRole('link', { name: 'Termine' }).click()
  await page.getByRole('button', { name: 'Neuer Termin', exact: true }).click()
  const menu = page.locator('.q-menu')
  await menu.waitFor()
  // Four presses follow, and each may undo one layer only: the menu, the dialog, the group, and at
  // last the app itself.
  await tell('backButton', {})
  await menu.waitFor({ state: 'detached' })
  await page.locator('[id^=header-my-space-button]:visible').click()
  await page.getByRole('dialog').waitFor()

  await tell('backButton', {})
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  // The press that closed the dialog must not have led back as well.
  expect(page.url()).toContain('groupId=g1')
  await tell('backButton', {})
  await page.waitForURL(/dashboard/)
  // Reaching the dashboard used up the third press. A count of 1 here would mean that the app went
  // away one step too early.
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

test('a legal text leads back to where it was opened, by its own button and by that of the phone', async () => {
  const page = await app.openHome(SYSTEMS.Android)
  const { tell } = await providePhone(page)
  await page.reload()
  await page.locator('[id^=header-my-space-button]:visible').click()
  await page.getByRole('button', { name: 'Further information' }).click()
  await page.getByRole('button', { name: 'Privacy policy' }).click()
  await page.waitForURL(/legal\/privacy/)
  await tell('backButton', {})
  await page.waitForURL(/dashboard/)

  // The app is the first page of a phone's web view.
  const context = await page.context().browser()!.newContext(PHONE)
  // Both ways have to end at the same screen, so they share the steps below and differ only in how
  // the text is left.
  const goBack = [
    (visitor: Page) => visitor.getByRole('button', { name: 'Back' }).click(),
    (_visitor: Page, phone: { tell: typeof tell }) => phone.tell('backButton', {}),
  ]
  for (const leave of goBack) {
    // A page of its own gives the second way a fresh history, which the first one has not touched.
    const visitor = await context.newPage()
    const phone = await providePhone(visitor)
    // Replacing the address adds no entry to the history, so going back cannot end at the blank
    // page that a new tab begins with.
    await visitor.evaluate((address) => location.replace(address), `${app.origin}/#/switch`)
    await visitor.getByRole('link', { name: 'data privacy policy' }).click()
    await visitor.getByRole('heading', { name: 'Privacy policy' }).waitFor()
    await leave(visitor, phone)
    await visitor.waitForURL(/switch/)
  }
  // This context was made here and not by `app`, so the test closes it itself.
  await context.close()
})

test('a phone that stops apps is asked about once, when the answer was yes', async () => {
  const page = await app.openHome(PHONE)
  let opened = 0
  await providePhone(page, {
    Autostart: { isAvailable: () => ({ available: true }), openSettings: () => void opened++ },
  })
  await page.reload()
  // A no holds for this start only: the question is back after the next reload, and the yes given
  // there is what ends it.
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
  // An init script runs before the page's own scripts, so the link arrives while the app is still
  // starting, as it does when a tap on a link launches it.
  await page.addInitScript(() => (window as any).tellApp('appUrlOpen', { url: 'tellimora://my-events' }))
  // The link's own screen is the slower one.
  await page.route(/assets\/MyEvents-.*js/, async (route) => {
    // Holding back the script of the link's screen until home is ready forces the unfavourable
    // order: home is complete first, and the link must still win.
    await page.locator('[data-ready=home]').waitFor()
    await route.continue()
  })
  await page.reload()
  await page.getByRole('heading', { name: 'My events' }).waitFor()
})

test('a sign-in at the organisation that a browser has begun goes on there', async () => {
  const page = await app.openHome(PHONE)
  // The access token stands after the #. The app has to hand the whole address to the browser that
  // began the sign-in, and must not open it itself, as the token would then show up in its own
  // address.
  const answer = `https://${settings.webappHostname}/#access_token=secret&state=1`
  const shown: unknown[] = []
  const { tell } = await providePhone(page, { Browser: { open: ({ url }) => void shown.push(url) } })
  await page.reload()
  await page.locator('[data-ready=home]').waitFor()
  await tell('appUrlOpen', { url: answer })
  await expect.poll(() => shown).toEqual([answer])
  expect(page.url()).not.toContain('secret')
})

test('an iPhone checks guests in by their tickets', async () => {
  const page = await app.openHome({ as: 'mara', ...SYSTEMS.iOS })
  // One ticket for two scans: the first takes it and checks the guest in, the second finds the
  // list empty and is refused like a camera without permission.
  const scans = ['e4_u3']
  await providePhone(page, {
    CapacitorBarcodeScanner: {
      scanBarcode(options) {
        // Options that are missing are refused here, so an app that forgets one fails this test
        // instead of getting a ticket.
        const needed = ['hint', 'cameraDirection', 'scanOrientation', 'scanButton', 'scanInstructions']
        if (needed.some((name) => options[name] === undefined))
          throw refusal('Scanning parameters are invalid.', 'OS-PLUG-BARC-0008')
        if (!scans.length) throw refusal('Camera access wasn’t provided.', 'OS-PLUG-BARC-0007')
        return { ScanResult: scans.shift(), format: 0 }
      },
    },
  })
  await page.goto('about:blank')
  await page.goto(`${app.origin}/#/external/calendar?eventId=e4`)
  await page.getByRole('button', { name: 'QR-Code' }).click()
  await page.getByText('Erfolgreich eingecheckt').waitFor()
  // Confirming the success starts the next scan, which leads to the refusal and so to the hint
  // about the settings.
  await page.getByRole('alertdialog').getByRole('button').click()
  await page.getByText(`in den Einstellungen deines Telefons unter „${settings.appName}“`).waitFor()
})

test.each(['Android', 'iOS'] as const)(
  '%s: a document opens in another app, which may read it there until the user signs out',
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
    // The two systems keep the file in different folders, and the path handed to the other app has
    // to be in the right one.
    expect(filePath).toContain(system === 'Android' ? '/EXTERNAL_CACHE/' : '/CACHE/')
    // In latin1 one byte is one character, so the signature at the start of the PDF can be
    // compared as text, whatever bytes follow.
    expect(phone.files.get(filePath)!.toString('latin1')).toMatch(/^%PDF/)
    await app.signOut(page)
    // After the sign-out no file at all may be left, not just the one that was opened.
    await expect.poll(() => [...phone.files.keys()]).toEqual([])
  },
)

test('the pictures of what others have deleted leave the phone', async () => {
  const page = await app.openHome({ ...PHONE, ...SYSTEMS.Android })
  const phone = await providePhone(page)
  await page.goto('about:blank')
  await page.goto(`${app.origin}/#/group/gallery?groupId=g1`)
  // Tells which of the three folders have at least one file. The filter keeps their order, so the
  // results can be compared as lists, however the files arrived.
  const held = () =>
    ['gallery/gp11/', 'gallery/gp12/', 'event/e11/'].filter((place) =>
      [...phone.files.keys()].some((path) => path.includes(`/img/group/g1/${place}`)),
    )
  await expect.poll(held).toEqual(['gallery/gp11/', 'gallery/gp12/'])
  await page.getByRole('link', { name: 'Events' }).click()
  // The event's picture joins the other two only now that the events are shown. All three must be
  // there before the deletions, or their absence later would prove nothing.
  await expect.poll(held).toHaveLength(3)

  const act = (method: string, path: string) =>
    app.cause('act', { userId: 'u1', action: 'call', method, path, body: { markedAsTrash: true } })
  // The message of a gallery picture has the picture's id as its content, which is how the id
  // needed for the deletion is found.
  const { id } = messagesOf(app.tenant(), 'g1').find(({ content }) => content === 'gp12')!
  await act('DELETE', `message/v1/group/g1/user/u1/message/${id}`)
  await act('PUT', 'event/v1/e11/group/g1/trash')
  // The first gallery picture was not deleted and has to stay, so clearing everything would fail
  // as well.
  await expect.poll(held).toEqual(['gallery/gp11/'])
})

// The last value of a row is a file that has to survive. On Android it lies in the same folder as
// one of the photos, so emptying that folder would be wrong.
test.each([
  ['Android', ['CACHE/1000001234.1798.jpeg', 'EXTERNAL/Pictures/JPEG_20261231_1.jpg'], 'CACHE/profile.bin'],
  ['iOS', ['TEMPORARY/photo-1.jpg'], 'DATA/own.jpg'],
] as const)('%s: photos that were taken for the app leave it with their user', async (system, photos, other) => {
  const page = await app.openHome(SYSTEMS[system])
  const phone = await providePhone(page)
  await page.reload()
  const names = [...photos, other].map((name) => `file:///${name}`)
  // The files are put straight into the phone's storage, as if a camera had left them there,
  // without the app being told.
  for (const name of names) phone.files.set(name, Buffer.from('photo'))
  await app.signOut(page)
  await expect.poll(() => names.filter((name) => phone.files.has(name))).toEqual([`file:///${other}`])
})

test('without a line, each document that is opened from the list of all says so', async () => {
  const page = await app.openHome({ ...PHONE, ...SYSTEMS.Android })
  const phone = await providePhone(page)
  await page.goto('about:blank')
  await page.goto(`${app.origin}/#/my-documents`)
  const row = (name: string) => page.locator('#myDocumentsEntries li', { hasText: name })
  // The list has to be loaded while there is still a line.
  await row('Safety rules').waitFor()
  await phone.loseLine()
  // The first download is still pending when the second document is opened, and the second row has
  // to show its own state all the same.
  for (const name of ['Abrechnung', 'Safety rules']) {
    await row(name).first().getByRole('button').first().tap()
    await page.getByText('Open file').click()
    await row(name).first().getByRole('status', { name: 'downloading' }).waitFor()
  }
})

test('photos that are taken without a line go with their messages when it is back, also after a restart', async () => {
  const page = await app.openGroup('g1', { ...PHONE, ...SYSTEMS.Android })
  let shots = 0
  const phone = await providePhone(page, {
    Camera: {
      getPhoto() {
        // Counting up gives each photo its own file, 1.png and then 2.png. With a fixed name the
        // second would overwrite the first, which is still waiting to be sent.
        const path = `/CACHE/${++shots}.png`
        phone.files.set(`file://${path}`, readFileSync('public/images/logo.png'))
        return { webPath: `${app.origin}/_capacitor_file_${path}`, format: 'png' }
      },
    },
  })
  await page.reload()
  await page.locator('.connected').waitFor({ state: 'attached' })
  await phone.loseLine()
  // Photos in the composer belong to no message yet, those in `photos` below to a message of the
  // user. The test needs one of each when the app restarts.
  const waiting = page.locator('.composer li img')
  const takePhoto = async () => {
    await page.getByRole('button', { name: 'Attach files' }).click()
    await page.getByRole('button', { name: 'Camera' }).click()
    await waiting.waitFor()
  }
  const photos = page.locator('.zv-message.is-own .zv-message__media img')
  await takePhoto()
  await page.locator('.composer .ProseMirror').fill('The crane is back')
  await page.locator('.composer__send').click()
  await page.getByRole('button', { name: 'Waiting to be sent' }).waitFor()
  await takePhoto()

  // The restart happens without a line, so the message, its photo and the photo in the composer
  // can only come from what the phone has kept.
  await page.reload()
  await page.getByRole('button', { name: 'Waiting to be sent' }).waitFor()
  await photos.last().waitFor()
  await waiting.waitFor()
  await photos.last().click()
  await page.locator('.pswp__img').first().waitFor()
  await page.keyboard.press('Escape')
  await phone.regainLine()
  // Counts messages with exactly one picture. If both photos ended up in the same message, it
  // would not count.
  const sent = () => messagesOf(app.tenant(), 'g1').filter(({ imageEmbeddedGalleryIds: ids }) => ids?.length === 1)
  const before = sent().length
  await expect.poll(() => sent().at(-1)?.content).toContain('The crane is back')
  await page.locator('.composer__send').click()
  // The two are the message that had waited, which goes by itself, and the second photo, which is
  // sent by the click above.
  await expect.poll(() => sent().length).toBe(before + 2)
  await page.getByRole('button', { name: 'Waiting to be sent' }).waitFor({ state: 'detached' })
})

/** A phone whose camera always takes the same photo. */
async function openWithCamera(link: string, as?: string, system: keyof typeof SYSTEMS = 'Android') {
  // SYSTEMS is spread after PHONE, so its value wins where both set the same option.
  const page = await app.openHome({ ...PHONE, ...SYSTEMS[system], as })
  const photo = '/CACHE/1.png'
  const phone = await providePhone(page, {
    Camera: { getPhoto: () => ({ webPath: `${app.origin}/_capacitor_file_${photo}`, format: 'png' }) },
  })
  phone.files.set(`file://${photo}`, readFileSync('public/images/logo.png'))
  await page.goto('about:blank')
  await page.goto(`${app.origin}/#${link}`)
  return { page, phone }
}

// The second value is more than a title: its first word decides which steps run. With "app" the
// phone ends and starts the app, with "session" the token expires, and otherwise the form is
// merely left, which happens in all rows.
test.each([
  ['Android', 'form was left'],
  ['Android', 'app was ended by the system'],
  ['Android', 'session has ended by itself'],
  ['iOS', 'app was ended by the system'],
] as const)(
  '%s: a photo that is taken for a form without a line follows when it is back, although the %s',
  async (system, what) => {
    const { page, phone } = await openWithCamera('/external/form?formId=f22', 'tom', system)
    const addPhoto = page.getByRole('button', { name: 'Add image' })
    await addPhoto.waitFor()
    await phone.loseLine()
    // There the chooser of the web view has the camera.
    const chooser = system === 'iOS' && page.waitForEvent('filechooser')
    // On iOS the wait for the chooser began before this click, which is what opens it. A wait that
    // began afterwards could miss the event. On Android `chooser` is false.
    await addPhoto.click()
    if (chooser) await (await chooser).setFiles('public/images/logo.png')
    else await page.getByRole('button', { name: 'Camera' }).click()
    await page.getByText('Waiting to be sent').waitFor()
    await page.getByRole('status').getByText('Changes will be saved').waitFor()
    await page.getByRole('dialog').getByRole('button', { name: 'Close' }).first().click()
    await addPhoto.waitFor({ state: 'detached' })
    if (what.startsWith('app')) {
      await phone.end()
      await phone.start()
    }

    const hasToSignIn = what.startsWith('session')
    if (hasToSignIn) await app.cause('token', { userId: 'u4', action: 'expire' })
    // Holds the answer to the upload made with the expired token until the user has signed in
    // again. A refusal that comes so late must not cost the new session its photo. Inside this
    // test the name hides the imported `refusal`.
    const refusal = hasToSignIn && (await app.hold('t2photo/multipart'))
    await phone.regainLine()
    if (refusal) {
      await page.getByRole('alertdialog', { name: 'Please sign in again' }).getByRole('button').click()
      await refusal.asked()
      await app.signIn(page)
      await refusal.release()
    }
    const photos = () =>
      formsOf(app.tenant())
        .forms.get('f22')!
        .items.find(({ id }) => id === 't2photo')!.values
    await expect.poll(photos).toHaveLength(1)
  },
)

test('who leaves a post of which there is only a photo that waits for a line is asked before it goes', async () => {
  // Has to happen before the page opens, as the labels below are English and this user otherwise
  // sees German ones.
  app.tenant().users.get('u1')!.language = 'en'
  const { page, phone } = await openWithCamera('/content/c1', 'mara')
  await page.getByRole('main').getByRole('button', { name: 'Make new post' }).click()
  await page.getByRole('dialog').locator('.ProseMirror:visible').waitFor()
  await phone.loseLine()
  await page.getByRole('button', { name: 'Add documents/photos/videos' }).click()
  await page.getByRole('button', { name: 'Camera' }).click()
  // Without a line the upload stays at 0 %, so the post holds nothing but an unfinished photo when
  // back is pressed. That alone must count as a change worth asking about.
  await page.getByText('uploading 0 %').waitFor()
  await phone.tell('backButton', {})
  await page.getByText('Discard changes?').waitFor()
})

test('a photo that fails says why, one that its user has thought better of says nothing', async () => {
  const page = await app.openGroup('g1', { ...PHONE, ...SYSTEMS.Android })
  // Each attempt takes the next reason: a cancellation, a failure, a refused permission.
  const failures = ['User cancelled photos app', 'Out of memory', 'User denied access to camera']
  const getPhoto = () => {
    throw refusal(failures.shift()!)
  }
  await providePhone(page, { Camera: { getPhoto } })
  await page.reload()
  await page.locator('.connected').waitFor({ state: 'attached' })
  const popup = page.getByRole('alertdialog')
  const takePhoto = async () => {
    await page.getByRole('button', { name: 'Attach files' }).click()
    await page.getByRole('button', { name: 'Camera' }).click()
  }
  await takePhoto()
  // The cancellation shows nothing that could be waited for, so the shrinking list has to tell
  // that the first attempt is through.
  await expect.poll(() => failures.length).toBe(2)
  await takePhoto()
  await popup.getByText('File not uploaded').waitFor()
  // Just the second attempt may have opened a message. Two would mean that the cancellation was
  // reported too.
  expect(await popup.count()).toBe(1)
  await popup.getByRole('button', { name: 'Close' }).click()
  await popup.waitFor({ state: 'detached' })
  await takePhoto()
  await popup.getByText('You can permit this access in your phone settings').waitFor()
})

test('a phone that starts without a line says so, and shows the faces and the icon of the organisation', async () => {
  const tenant = app.tenant()
  setPicture(tenant, 'app logo', { mimeType: 'image/png', content: readFileSync('public/images/logo.png') })
  tenant.properties.iconURL = '/service/image/v1/app/picture/logo'
  const page = await app.openGroup('g1', { ...PHONE, ...SYSTEMS.iOS })
  const phone = await providePhone(page)
  await page.reload()
  // The address tells where a picture comes from: with this part in it, it is read from the phone
  // and not from the server.
  const kept = (place: string) => page.locator(`${place} img[src*=_capacitor_file_]`).last().waitFor()
  const seeAll = () => Promise.all(['.zv-message__avatar', '.group', 'header'].map(kept))
  // The first look is taken with a line and makes sure that the pictures are on the phone before
  // the line goes.
  await seeAll()
  await phone.loseLine()
  await page.reload()
  await seeAll()
  await page.getByRole('status').getByText('offline').waitFor()
  // An image without a natural width is broken or still loading, hence the polling until none is
  // left.
  await expect
    .poll(() => page.evaluate(() => [...document.images].filter((image) => !image.naturalWidth).length))
    .toBe(0)
  expect(await page.getByText('Error loading messages').count()).toBe(0)
})

test('at the first sign-in a phone leaves the pictures of events until somebody sees them, and keeps them', async () => {
  const page = await app.open('', PHONE)
  await providePhone(page)
  await page.reload()
  const asked: string[] = []
  // Listens from before the sign-in, so that no early request for an event's picture is missed.
  page.on('request', (request) => /event\/\w+\/preview/.test(request.url()) && asked.push(request.url()))
  await app.signIn(page)
  await page.getByRole('button', { name: /^To do/ }).waitFor()
  // Home shows pictures by now, so an empty list of requests doesn't just mean that nothing has
  // been loaded yet.
  await page.locator('[data-ready=home] li img').first().waitFor()
  expect(asked).toEqual([])
  // Changing the hash keeps the app running, so this is still the first session after the sign-in.
  await page.evaluate(() => void (location.hash = '/my-events'))
  await page.getByText('Harbour tour by boat').scrollIntoViewIfNeeded()
  await page.locator('.zv-event img[src*=_capacitor_file_]').first().waitFor()
})
