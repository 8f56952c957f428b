// @vitest-environment node
import { readFileSync } from 'node:fs'
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { postsOfChannel } from '../backend/channel/posts'
import { messagesOf } from '../backend/chat/messages'
import { formsOf } from '../backend/form/forms'
import { providePhone, SYSTEMS } from './deviceStandIns'
import { useApp } from './support'

/**
 * Checks that nothing gets lost or turns up in the wrong place when Android ends the app while its
 * user is elsewhere, for instance in the camera. The camera tests open it with `openCamera`, end
 * the app, let `shoot` deliver the photo and start the app again. That order is essential, since
 * the page that asked for the photo must be gone when the answer comes. Then they return to the
 * chat, form or editor and look for the photo there. The first test does the same for links and
 * notifications, which must open their target once per tap.
 */
const app = useApp('dist-test/device')

/**
 * Waits for an entry of the list, not just for the screen, so the start has come as far as showing
 * content.
 */
const atHome = (page: Page) => page.locator('[data-ready=home] li').first().waitFor()

test.each([
  ['link', { url: 'tellimora://group/messages?groupId=g1' }],
  ['notification', { notification: { groupId: 'g1', messageId: 'm1' } }],
])('Android: a %s opens what it names once, however often the system ends the app', async (_kind, opening) => {
  const page = await app.openHome(SYSTEMS.Android)
  const phone = await providePhone(page)
  const opened = () => page.waitForURL(/group\/messages.*groupId=g1/)
  await phone.end()
  await phone.start(opening)
  await opened()

  // Collects the addresses of all navigations during the next two starts, so that even a short
  // visit to the group is noticed, not just a wrong screen at the end.
  const seen: string[] = []
  await phone.end()
  page.on('framenavigated', (frame) => seen.push(frame.url()))
  await phone.start()
  await atHome(page)
  await app.signOut(page)
  await phone.end()
  await phone.start(undefined, { phoneWasOff: true })
  await app.signIn(page, 'lea')
  await atHome(page)
  expect(seen.filter((address) => address.includes('g1'))).toEqual([])

  await phone.end()
  // The content is the same as the first time, so an app that simply ignored openings it already
  // knows would fail here.
  await phone.start(opening) // tapped once more
  await opened()
})

/** A phone whose camera answers when `shoot` is called. */
async function openWithCamera(link: string, as = 'tom') {
  const page = await app.openHome({ ...SYSTEMS.Android, as })
  const webPath = `${app.origin}/_capacitor_file_/CACHE/1.png`
  let answer: ((photo: object) => void) | undefined
  // The promise stays open until `shoot` resolves it, which leaves time to end the app in between.
  const getPhoto = () => new Promise((resolve) => (answer = resolve))
  const phone = await providePhone(page, { Camera: { getPhoto } })
  phone.files.set('file:///CACHE/1.png', readFileSync('public/images/logo.png'))
  await page.goto('about:blank')
  await page.goto(`${app.origin}/#${link}`)
  const openCamera = async (way: RegExp, source: string | RegExp = /Camera|Kamera/) => {
    // Forgets the previous call, so that the poll below waits for a new one and `shoot` can't
    // answer the old.
    answer = undefined
    await page.getByRole('button', { name: way }).click()
    await page.getByRole('button', { name: source }).click()
    await expect.poll(() => answer).toBeDefined()
  }
  // All photos share one file, and the format is what tells them apart: they appear as Image.png
  // or Image.jpeg. Calling `shoot` before `openCamera` would throw, as there is nothing to answer
  // yet.
  return { page, phone, openCamera, shoot: (format = 'png') => answer!({ webPath, format }) }
}

const waitingPhotos = (page: Page) => page.locator('.composer li img')
const namesOf = (photos: Locator) => photos.evaluateAll((images) => images.map((image) => image.getAttribute('alt')))

async function openChat(page: Page) {
  await page.evaluate(() => void (location.hash = '#/group/messages?groupId=g1'))
  await page.locator('.composer .ProseMirror').waitFor()
}

test('Android: a photo that is taken while the system ends the app waits in its chat', async () => {
  const { page, phone, openCamera, shoot } = await openWithCamera('/group/messages?groupId=g1')
  await openCamera(/Attach files/)
  await phone.end()
  shoot()
  await phone.start()
  await openChat(page)
  await waitingPhotos(page).waitFor()
  await page.locator('.composer__send').click()
  await expect.poll(() => messagesOf(app.tenant(), 'g1').at(-1)?.imageEmbeddedGalleryIds).toHaveLength(1)
})

// The first photo is Tom's. He finds it after signing in again, whereas somebody else on the same
// phone may see only the one taken in their own session.
test.each([
  ['tom', ['Image.png', 'Image.jpeg']],
  ['lea', ['Image.jpeg']],
])('Android: when Tom’s session has ended as well, %s finds %j', async (name, found) => {
  const { page, phone, openCamera, shoot } = await openWithCamera('/group/messages?groupId=g1')
  await openCamera(/Attach files/)
  await app.cause('token', { userId: 'u4', action: 'expire' })
  // Leaving and coming back makes the app notice that its token has expired, and the dialog has to
  // be there before the app ends.
  await phone.leave()
  await phone.comeBack()
  await page.getByRole('alertdialog', { name: 'Please sign in again' }).waitFor()
  await phone.end()
  shoot()
  await phone.start()
  await app.signIn(page, name)
  await openChat(page)
  // The second photo makes the check meaningful for Lea: the list is compared once something is in
  // it, not while it is still empty for lack of time.
  await openCamera(/Attach files|Dateien anhängen/)
  shoot('jpeg')
  await expect.poll(() => namesOf(waitingPhotos(page))).toEqual(found)
})

test('Android: the picture of a group that is chosen while the system ends the app is told as lost, and stays out of the chat for which a photo never came', async () => {
  app.tenant().users.get('u1')!.language = 'en'
  const { page, phone, openCamera, shoot } = await openWithCamera('/group/messages?groupId=g1', 'mara')
  await openCamera(/Attach files/)
  await phone.end()
  // The camera was opened for the chat but no photo came. What the app remembers of that must not
  // claim the picture that is chosen for the group next.
  await phone.start(undefined, { phoneWasOff: true })
  await atHome(page)
  await openChat(page)
  await page.getByRole('main').getByRole('button', { name: 'Project Harbour' }).click()
  await openCamera(/Add image/, 'Photo library')
  await phone.end()
  shoot()
  await phone.start()
  // The app can't put the picture back into the group's settings, so it has to name the file that
  // was lost.
  const loss = page.getByRole('alertdialog').filter({ hasText: 'Image.png' })
  await loss.getByRole('button', { name: 'Close' }).click()
  await openChat(page)
  await openCamera(/Attach files/)
  shoot('jpeg')
  // A single name proves both: the group's picture stayed out of the chat, and the chat still
  // takes new photos.
  await expect.poll(() => namesOf(waitingPhotos(page))).toEqual(['Image.jpeg'])
})

test('Android: a portrait that is taken while the system ends the app waits in the profile', async () => {
  const { page, phone, openCamera, shoot } = await openWithCamera('/dashboard')
  async function editProfile() {
    await atHome(page)
    await page.locator('[id^=header-my-space-button]:visible').click()
    await page.getByRole('button', { name: 'Edit profile' }).click()
  }
  await editProfile()
  await openCamera(/Edit avatar image/)
  await phone.end()
  shoot()
  await phone.start()
  await editProfile()
  await page.getByRole('button', { name: 'Edit avatar image' }).locator('img[src*="/CACHE/1.png"]').waitFor()
  // The wait begins before the click, as the request could otherwise be over before anybody
  // listens.
  const sent = page.waitForRequest((request) => request.method() === 'POST' && request.url().includes('/image/'))
  await page.getByRole('button', { name: 'Save' }).click()
  expect((await (await sent).response())!.ok()).toBe(true)
})

// `places` are clicked in turn: for an event, the button in the page opens a menu that has a
// button of the same name. `picture` is a part of the image's address, which is a blob for posts
// and the phone's file for events.
test.each([
  { kind: 'post', link: '/content/c1', name: 'Make new post', places: ['main'], picture: 'blob:' },
  {
    kind: 'event',
    link: '/group/events?groupId=g1',
    name: 'New event',
    places: ['main', '.q-menu'],
    picture: '/CACHE/1.png',
  },
])(
  'Android: a photo for a new $kind that is taken while the system ends the app waits there with the text',
  async ({ kind, link, name, places, picture }) => {
    app.tenant().users.get('u1')!.language = 'en'
    const { page, phone, openCamera, shoot } = await openWithCamera(link, 'mara')
    // A locator is looked up anew at each use, so this one also finds the dialog that is opened
    // after the restart.
    const editor = page.getByRole('dialog').last()
    async function open() {
      for (const place of places) await page.locator(place).getByRole('button', { name, exact: true }).click()
      return editor.getByRole('textbox').first()
    }
    await (await open()).fill('Low tide')
    // In a post the field for the image only shows after this click.
    if (kind === 'post') await editor.getByRole('button', { name: 'Advanced settings' }).click()
    await openCamera(/Add image/i)
    await phone.end()
    shoot()
    await phone.start()
    await atHome(page)
    await page.evaluate((hash) => void (location.hash = `#${hash}`), link)
    await page.locator('[data-ready=home]').waitFor({ state: 'detached' }) // it has such a button, too
    await open()
    await editor.locator(`img[src*="${picture}"]`).waitFor()
    const sent = page.waitForRequest((request) => request.method() === 'POST' && request.url().includes('/image/'))
    await editor.getByRole('button', { name: 'Save draft' }).click()
    expect((await (await sent).response())!.ok()).toBe(true)
  },
)

test('Android: a photo for the files of a post that is taken while the system ends the app is there with the text', async () => {
  const { page, phone, openCamera, shoot } = await openWithCamera('/content/c2')
  const editor = page.getByRole('dialog').last()
  const open = () => page.locator('main').getByRole('button', { name: 'Make new post' }).click()
  await open()
  await editor.getByRole('textbox').fill('Whose key is this?')
  await openCamera(/Add documents/)
  await phone.end()
  shoot()
  await phone.start()
  await atHome(page)
  await page.evaluate(() => void (location.hash = '#/content/c2'))
  await page.locator('[data-ready=home]').waitFor({ state: 'detached' }) // it has such a button, too
  await open()
  await editor.getByRole('button', { name: 'Image', exact: true }).waitFor()
  await editor.getByRole('button', { name: 'Post', exact: true }).click()
  // The id of the new post isn't known here, so it is found by its text.
  const post = () =>
    postsOfChannel(app.tenant(), 'c2').find(({ languages }) => languages.en?.contentText?.includes('Whose key'))
  await expect.poll(() => post()?.languagesDocumentGalleryIds.en).toHaveLength(1)
})

test('Android: a photo that is taken for a form while the system ends the app stands there without a line, and goes to its answer with one', async () => {
  const { page, phone, openCamera, shoot } = await openWithCamera('/external/form?formId=f22')
  await openCamera(/Add image/)
  await phone.end()
  shoot()
  // The line goes before the app starts, so the photo that the form shows can only come from the
  // phone.
  await phone.loseLine()
  await phone.start()
  await atHome(page)
  // The form is reached by another way than the link it was first opened with, and the photo has
  // to be found there too.
  await page.evaluate(() => void (location.hash = '#/instance/t2/list'))
  await page.getByRole('button', { name: 'Send new form' }).click()
  await page.getByRole('main').locator('img[src*="/CACHE/1.png"]').waitFor()
  await phone.regainLine()
  const photos = () =>
    formsOf(app.tenant())
      .forms.get('f22')!
      .items.find(({ id }) => id === 't2photo')!.values
  await expect.poll(photos).toHaveLength(1)
})
