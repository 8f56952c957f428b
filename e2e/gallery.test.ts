// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { quoteOf } from '@/group/Group'
import { raiseBadge } from '../backend/notification/badges'
import { rendered, useApp } from './support'

const app = useApp()

/**
 * The star at the end takes in a query string.
 */
const METADATA = '**/service/image/v1/group/*/gallery/metadata*'
const CLEAR = 'rgba(0, 0, 0, 0)'
/**
 * The comma belongs to the names in the gallery; pictures in the chat are called just 'Image'.
 */
const pictures = (page: Page) => page.locator('.gallery').getByRole('button', { name: /^Image,/ })
const tab = (page: Page, name: string) => page.locator('.group__tab', { hasText: name })
const largePicture = (page: Page) =>
  page.locator('.pswp__item[aria-hidden=false] img.pswp__img:not(.pswp__img--placeholder)')
/**
 * Finds the caption by its form, a name with a comma and later a year: 'Keller, Tom 12 May 2024'
 * would match, with 'Tom' as the word after the comma.
 */
const caption = (page: Page) => page.locator('.pswp').getByRole('button', { name: /, \w+ .* 2\d{3}/ })

test('the gallery opens on the newest picture; the viewer goes through all by keyboard and gives the place back', async () => {
  const page = await app.openGroup('g1', { viewport: { width: 390, height: 844 } })
  await tab(page, 'Images').click()
  // Several headings mean that the gallery has its pictures; before that, the last picture might
  // not be the newest.
  await expect.poll(() => page.locator('.gallery h2').count()).toBeGreaterThanOrEqual(3)
  const newest = pictures(page).last()
  await newest.locator('img').waitFor()
  const bottom = () => newest.evaluate((picture) => picture.getBoundingClientRect().bottom)
  // The window is 844 high, so a smaller bottom edge means that the newest picture is in sight
  // without scrolling.
  await expect.poll(bottom).toBeLessThan(844)

  // Held before the viewer opens, or the large picture might arrive before its absence can be
  // looked at.
  const large = await app.hold('gallery/gp12/preview')
  // Opened by keyboard, so that the focus has a definite place to return to at the end.
  await newest.focus()
  await page.keyboard.press('Enter')
  const viewer = page.getByRole('dialog')
  await viewer.getByText('12 / 12').waitFor()
  const shown = largePicture(page)
  const ground = () => shown.evaluate((image) => getComputedStyle(image).backgroundColor)
  expect(await ground()).toBe(CLEAR) // the small picture shows through while the large one loads
  await large.release()
  await expect.poll(ground).not.toBe(CLEAR)
  // This is the width of the loaded file, not of the drawing, which has only 390 pixels of window.
  await expect.poll(() => shown.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(1000)
  await caption(page).getByText('Keller, Tom').waitFor()
  await page.keyboard.press('ArrowLeft')
  await viewer.getByText('11 / 12').waitFor()
  await caption(page).getByText('Weiß, Nina').waitFor()

  // The promise is made before the click so that the download can't be missed, and is awaited
  // twice below for the same download.
  const download = page.waitForEvent('download')
  await viewer.getByRole('button', { name: 'Download' }).click()
  // For example '2024-05-03 14.07.09.jpg'. The time has dots because Windows allows no colons in
  // file names.
  expect((await download).suggestedFilename()).toMatch(/^\d{4}-\d\d-\d\d \d\d\.\d\d\.\d\d\.(png|jpe?g)$/)
  expect((await download).url()).not.toContain('TOKEN') // browsers keep the addresses of downloads

  // From here on the page's gallery requests fail, so this comes after the steps that load
  // pictures.
  await page.route('**/gallery/**', (route) => route.fulfill({ status: 500 }))
  await viewer.getByRole('button', { name: 'Download' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close' }).click() // it lies over the picture

  await page.keyboard.press('Escape')
  await viewer.waitFor({ state: 'detached' })
  // The focus returns to the picture that opened the viewer, though the viewer had moved on to the
  // eleventh.
  await expect.poll(() => newest.evaluate((element) => element === document.activeElement)).toBe(true)
})

test('a picture of the chat opens among all others, also without a line, and one of the gallery as it is there', async () => {
  const page = await app.openGroup()
  const newest = page.locator('.zv-message').getByRole('button', { name: 'Image' }).last()
  await newest.scrollIntoViewIfNeeded()
  await newest.locator('img').waitFor()
  // Runs in the page and looks for the viewer's script among what was loaded. Without a line it
  // could no longer be fetched, so the test waits for it before going offline.
  const isPrepared = () => performance.getEntriesByType('resource').some(({ name }) => /photoViewer-.*js$/.test(name))
  await page.waitForFunction(isPrepared)
  await tab(page, 'Images').click()
  // Counted from the end: the fifth from last of 12 is the eighth, which is why the viewer says '8
  // / 12' below.
  const older = pictures(page).nth(-5)
  await older.locator('img').waitFor()
  await tab(page, 'Chat').click()
  await page.context().setOffline(true)
  const width = () => largePicture(page).evaluate((image: HTMLImageElement) => image.naturalWidth)
  await newest.click()
  await page.getByRole('dialog').getByText('12 / 12').waitFor()
  // More than 1000 pixels without a line means that the large picture of the chat was fetched
  // beforehand.
  await expect.poll(width).toBeGreaterThan(1000)
  await page.keyboard.press('Escape')
  await tab(page, 'Images').click()
  await older.click()
  await page.getByRole('dialog').getByText('8 / 12').waitFor()
  // The older picture was loaded just for the gallery, so its smaller size has to do while
  // offline.
  await expect.poll(width).toBeGreaterThan(100)
  await page.context().setOffline(false)
  // Leaving the picture and coming back with a line gives the viewer the occasion to load the
  // large one.
  await page.keyboard.press('ArrowLeft')
  await page.getByRole('dialog').getByText('7 / 12').waitFor()
  await page.keyboard.press('ArrowRight')
  await expect.poll(width).toBeGreaterThan(1000)
})

test('an answer does not wait for ever for the quoted picture that was deleted', async () => {
  const messages = app.tenant().messages.get('g1')!
  const quoted = [...messages.values()].find(({ messageType }) => messageType === 'IMAGE')
  // Acts as the writer of the picture, who first answers it and then deletes it. The answer has to
  // come first, while there is something to quote.
  const act = (method: string, path: string, body?: object) =>
    app.cause('act', { action: 'call', userId: quoted!.userId, method, path: `message/v1/group/g1${path}`, body })
  await act('POST', '', { cmId: 1, content: '<p>The wrong one?</p>', quote: quoted })
  await act('DELETE', `/user/${quoted!.userId}/message/${quoted!.id}`)
  const answer = [...messages.values()].at(-1)!
  messages.set(answer.id, { ...answer, quote: quoteOf(quoted!) }) // as with back ends that leave it there
  const page = await app.openGroup()
  const quote = page.locator('.zv-message', { hasText: 'The wrong one?' }).locator('.zv-quote')
  await quote.scrollIntoViewIfNeeded()
  await quote.locator('.zv-image__placeholder').waitFor()
  // Checked after the placeholder has come; earlier, a missing spinner could just mean that
  // nothing was drawn yet.
  expect(await quote.locator('.q-spinner').count()).toBe(0)
})

test('thousands of pictures: only those in sight are drawn and loaded, and nothing moves on the way back', async () => {
  const page = await app.openHome()
  const day = 86_400_000
  // An eighth of a day is three hours, so eight pictures fall on a day. The list runs from the
  // oldest, 625 days back, to the newest, three hours ago.
  const imageMetadata = Array.from({ length: 5000 }, (_, index) => ({
    galleryId: `picture${index}`,
    width: 1200,
    height: 800,
    userId: 'u1',
    uploadAt: new Date(Date.now() - (5000 - index) * (day / 8)).toISOString(),
  }))
  // The route is there before the group opens, which loads its pictures on its own as well.
  await page.route(METADATA, (route) => route.fulfill({ json: { imageMetadata } }))
  let loaded = 0
  await page.route('**/gallery/*/medium*', (route) => {
    // Counts requests, whatever becomes of them; the 404 spares the test 5000 files.
    loaded++
    return route.fulfill({ status: 404 })
  })
  await page.locator('[data-ready=home]').getByText('Project Harbour', { exact: true }).click()
  await tab(page, 'Images').click()
  await expect
    .poll(() => page.locator('.js-zv-gallery-grid').evaluate((grid) => grid.clientHeight))
    .toBeGreaterThan(100_000)
  expect(await pictures(page).count()).toBeLessThan(120)

  const box = page.locator('.gallery')
  const before = loaded
  await box.evaluate((element) => void (element.scrollTop = 40_000))
  // New requests show that the gallery has followed the jump; counting before that would still
  // find the old pictures.
  await expect.poll(() => loaded).toBeGreaterThan(before)
  await rendered(page)
  expect(await pictures(page).count()).toBeLessThan(120)
  // The count covers both places, so the pictures jumped over were not loaded.
  expect(loaded).toBeLessThan(120)
  await tab(page, 'Chat').click()
  await tab(page, 'Images').click()
  await expect.poll(() => box.evaluate((element) => element.scrollTop)).toBe(40_000)
})

test('an empty gallery leads to the chat; one that could not be loaded tries again', async () => {
  const page = await app.openHome()
  // The route is there before the group opens, which loads its pictures on its own as well.
  const isPressed = () => page.evaluate(() => 'isPressed' in window)
  // The page itself says whether the button was pressed, so loading fails until then however often
  // it is tried. A fixed number of failures could be used up by the loading that starts with the
  // group.
  await page.route(METADATA, async (route) =>
    (await isPressed()) ? route.continue() : route.fulfill({ status: 500, json: {} }),
  )
  await page.locator('[data-ready=home]').getByText('Kitchen', { exact: true }).click()
  await tab(page, 'Images').click()
  await page.getByRole('alert').getByText('Images could not be refreshed!').waitFor()
  await page.evaluate(() => {
    // Capturing on the window runs before the button's own listener, so the flag is set when the
    // new request goes out.
    addEventListener('click', () => Object.assign(window, { isPressed: true }), { capture: true, once: true })
  })
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.getByRole('heading', { name: 'Image gallery is still empty' }).waitFor()
  await page.locator('.gallery').getByRole('button', { name: 'Chat' }).click()
  await page.waitForURL(/group\/messages.*groupId=/)
})

test('documents: new ones are marked, the number in the tab goes, and the filter finds names', async () => {
  const news = { topType: 'group', topId: 'g1', by: 'u3', at: new Date().toISOString() } as const
  // Both badges are there before the group opens. The two keys lead to different marks: 'New' on
  // gd2 and 'Reminder' on gd1.
  raiseBadge(app.tenant(), ['u4'], { ...news, key: 'galleryDocumentNew', id: 'gd2' })
  raiseBadge(app.tenant(), ['u4'], { ...news, key: 'galleryDocumentUnread', id: 'gd1' })
  const page = await app.openGroup()
  await expect.poll(() => tab(page, 'Documents').innerText()).toMatch(/\d/)
  await tab(page, 'Documents').click()
  const files = page.locator('.documents .file')
  await files.filter({ hasText: 'Checkliste' }).getByText('New').waitFor()
  await files.filter({ hasText: 'Safety' }).getByText('Reminder').waitFor()
  // The number goes once the tab is open, while the marks in the rows were looked at before.
  await expect.poll(() => tab(page, 'Documents').innerText()).not.toMatch(/\d/)

  const filter = page.getByRole('textbox', { name: 'Filter' })
  await filter.fill('hafenkap')
  await expect.poll(() => files.count()).toBe(1)
  await filter.fill('nothing like it')
  await page.getByText('No results found').waitFor()
})
