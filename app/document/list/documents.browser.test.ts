// @vitest-environment node
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { bytesOf } from '../../../backend/document/content'
import { filesOfGroup } from '../../../backend/document/files'
import { startDocumentPage } from './testdata/servePage'

/**
 * One server serves the whole run, so files stored by one test are still there in the next. Checks
 * on stored names therefore ask whether certain names are contained, not for an exact list.
 */
let app: Awaited<ReturnType<typeof startDocumentPage>>
let page: Page
/**
 * Filled by the error listener of the current page and emptied after each test.
 */
const faults: string[] = []

beforeAll(async () => void (app = await startDocumentPage()))
// The question mark covers a start that failed: `app` is then still undefined, and the hook must
// not hide the first error behind a second one.
afterAll(() => app?.stop())
beforeEach(async () => {
  page = await app.open({ viewport: { width: 1000, height: 800 } })
  page.on('pageerror', (error) => faults.push(String(error.stack)))
})
// The context is closed before the check. `splice(0)` hands over the collected errors and empties
// the list in one step, so a fault in one test can't fail the next one too.
afterEach(async () => {
  await page.context().close()
  expect(faults.splice(0)).toEqual([])
})

/**
 * Both ends count: `names(1, 4)` gives "Report 1.txt" to "Report 4.txt".
 */
const names = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) => `Report ${from + index}.txt`)
/**
 * Reads again and again until the matcher passes or the time is up, so its result has to be
 * awaited.
 */
const until = <T>(read: () => T) => expect.poll(read)
const ended = () => page.evaluate(() => [...window.documentPage.state.ended])
/**
 * Looks straight into the back end's data, not at the page. Files marked as trash are left out, so
 * a deleted upload counts as not stored.
 */
const storedNames = () =>
  filesOfGroup(app.tenants.get('tellimora')!, 'g1').flatMap(({ filename, markedAsTrash }) =>
    markedAsTrash ? [] : filename,
  )
const isUpload = (url: string) => url.endsWith('/multipart')

/** Drops files of the given sizes in KB onto the open dialog. */
async function drop(files: [name: string, kilobytes: number][]) {
  // A `DataTransfer` can't be sent between the test and the browser. It is built in the page, and
  // the test holds just a handle to pass on with the event.
  const data = await page.evaluateHandle((wanted) => {
    const transfer = new DataTransfer()
    for (const [name, kilobytes] of wanted) transfer.items.add(new File([new Uint8Array(kilobytes * 1024)], name))
    return transfer
  }, files)
  await page.dispatchEvent('.upload', 'drop', { dataTransfer: data })
}

/** Lets the browser send this much a second. */
async function slowDown(kilobytes: number) {
  // The limit is in bytes per second and belongs to this page, so it ends with the test's context.
  // At `slowDown(100)` that is 102,400 bytes, and a file of 1000 KB takes about ten seconds.
  const session = await page.context().newCDPSession(page)
  await session.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 0,
    downloadThroughput: -1,
    uploadThroughput: kilobytes * 1024,
  })
}

test('files dropped at once go one after the other; those that fail say why and leave the others alone', async () => {
  const loaded: string[] = []
  page.on('request', (request) => void loaded.push(request.url()))
  // The body of the request carries the file's name, which tells the cases apart: "Broken" loses
  // its connection, "Late" gets a 404, and the rest goes on to the server.
  await page.route('**/multipart', (route) => {
    const sent = route.request().postDataBuffer()
    if (sent?.includes('Broken')) return route.abort('connectionreset')
    return sent?.includes('Late') ? route.fulfill({ status: 404 }) : route.continue()
  })
  await slowDown(2000)
  // Deliberately not awaited here: it watches inside the page while the test goes on, and its
  // result is collected further down.
  const percentages = page.evaluate(async () => {
    const seen = new Set<number>()
    // Ten good files and four failing ones make 14 endings. An upload that never ends would keep
    // this loop running until the test times out.
    while (window.documentPage.state.ended.length < 14) {
      const { documents } = window.documentPage.state
      for (const { uploadProgressInPercent } of documents) seen.add(uploadProgressInPercent ?? 0)
      // Looks once per frame. Without this pause the loop would block the page, and no upload
      // could get on.
      await new Promise(requestAnimationFrame)
    }
    return [...seen]
  })

  expect(loaded.join()).not.toContain('BrowserUpload')
  await page.click('#pick')
  const good = names(1, 10).map((name): [string, number] => [name, 300])
  // The four bad files stand in the middle, so that good ones have to get through both before and
  // after them.
  await drop([
    ...good.slice(0, 4),
    ['Huge.txt', 51 * 1024],
    ['Broken.txt', 10],
    ['Empty.txt', 0],
    ['Late.txt', 10],
    ...good.slice(4),
  ])
  await page
    .getByText(/uploading \d+ %/)
    .first()
    .waitFor()
  await page.getByText('Report 10', { exact: true }).waitFor()

  // Each failure has its own popup and names its file.
  for (const [title, name] of [
    ['File too large!', 'Huge.txt'],
    ['File not uploaded', 'Broken.txt'],
    ['Invalid file', 'Empty.txt'],
    ['This is no longer possible', 'Late.txt'],
  ]) {
    const popup = page.locator('.zv-popup__box', { hasText: title })
    await popup.getByText(name!).waitFor()
  }
  // At least one value strictly between the ends proves that progress was shown during a transfer
  // and didn't just jump from nothing to done.
  expect((await percentages).some((percent) => percent > 0 && percent < 99)).toBe(true)
  const uploads = await page.evaluate(() =>
    (performance.getEntriesByType('resource') as PerformanceResourceTiming[])
      .filter(({ name }) => name.endsWith('/multipart'))
      .map(({ startTime, responseEnd }) => [startTime, responseEnd] as const),
  )
  // The ten good files, Empty.txt and Late.txt make 12 requests, and the tries for Broken.txt add
  // 6. Huge.txt is refused without being sent.
  expect(uploads).toHaveLength(12 + 6) // the broken one is sent again and again before its user is told
  // Keeps the uploads that began before the previous one had its answer; an empty list means that
  // none overlapped. The first has no predecessor, and its index 0 already counts as false.
  expect(uploads.filter(([start], index) => index && start < uploads[index - 1]![1])).toEqual([])
  // Huge.txt was dropped fifth but ends first, because it is refused before its turn comes. The
  // others end in the order in which they were dropped.
  expect(await ended()).toEqual([
    'Huge.txt failed',
    ...names(1, 4).map((name) => `${name} stored`),
    'Broken.txt failed',
    'Empty.txt failed',
    'Late.txt failed',
    ...names(5, 10).map((name) => `${name} stored`),
  ])
  expect(storedNames()).toEqual(expect.arrayContaining(names(1, 10)))
  // Ten rows for 14 dropped files: the failed ones have left the list.
  await until(() => page.locator('.file').count()).toBe(10)
})

test('cancelling works in the dialogs, in the queue, during the transfer and while the server works', async () => {
  await page.click('#pick')
  await page.getByRole('button', { name: 'Close' }).click()
  await until(ended).toEqual(['nothing picked'])

  // `evaluate` passes on a single argument, hence the pair. An empty object as details makes the
  // page ask for them; with `undefined` the upload starts without a question.
  const add = (files: [string, number][], withDetails = false) =>
    page.evaluate(
      ([wanted, details]) =>
        window.documentPage.add(
          wanted.map(([name, kilobytes]) => new File([new Uint8Array(kilobytes * 1024)], name)),
          details ? {} : undefined,
        ),
      [files, withDetails] as const,
    )
  const cancel = (name: string) => page.getByRole('button', { name: `Cancel: ${name}` }).click()

  // Slow enough that Running.txt is still on its way while the file behind it is cancelled.
  await slowDown(100)
  await add([
    ['Running.txt', 1000],
    ['Waiting.txt', 10],
    ['Next.txt', 10],
  ])
  await cancel('Waiting.txt')
  await until(async () => (await ended()).at(-1)).toBe('Waiting.txt cancelled')
  // Matches 1 to 99 but not 0, so the transfer has really begun when it is cancelled.
  await page.getByText(/uploading [1-9]\d? %/).waitFor()
  await cancel('Running.txt')
  // The first two entries, "nothing picked" and "Waiting.txt cancelled", are skipped. Next.txt
  // shows that the queue moves on after a cancelled transfer.
  await until(async () => (await ended()).slice(2)).toEqual(['Running.txt cancelled', 'Next.txt stored'])

  // The server has the file already: it is deleted there.
  const late = await app.hold('/multipart')
  await add([['Late.txt', 1]])
  await page.getByText('process').waitFor()
  await cancel('Late.txt')
  // Let go only after the click, so that the cancel falls into the time in which the server is
  // still at work.
  await late.release()
  await until(async () => (await ended()).at(-1)).toBe('Late.txt cancelled')

  // Details are asked for one file after the other.
  await add(
    [
      ['Plan.txt', 1],
      ['Unwanted.txt', 1],
    ],
    true,
  )
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Title').fill('Plan B')
  await dialog.getByRole('button', { name: 'Next' }).click()
  // The title is prefilled with the file's name without its ending. Waiting for it makes sure that
  // the dialog has moved on; otherwise the next click could cancel Plan.txt.
  await until(() => dialog.getByLabel('Title').inputValue()).toBe('Unwanted')
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  // Sorted because Plan.txt may still be uploading when Unwanted.txt is cancelled, so either can
  // end first. The page reports the picked name, while the server stores the new one, "Plan
  // B.txt".
  await expect
    .poll(async () => (await ended()).slice(-2).toSorted())
    .toEqual(['Plan.txt stored', 'Unwanted.txt cancelled'])

  const lost = ['Running.txt', 'Waiting.txt', 'Late.txt', 'Unwanted.txt']
  await until(() => storedNames().filter((name) => lost.includes(name))).toEqual([])
  expect(storedNames()).toEqual(expect.arrayContaining(['Next.txt', 'Plan B.txt']))
  expect(await page.locator('.file strong').allTextContents()).toEqual(['Next', 'Plan B'])
})

test('what waits when the user signs out is dropped, and the next user can upload', async () => {
  // 500,000 bytes take about five seconds at this speed, which keeps Forgotten.txt waiting behind
  // First.txt at the time of the sign-out.
  await slowDown(100)
  await page.evaluate(() =>
    window.documentPage.add([new File([new Uint8Array(500_000)], 'First.txt'), new File(['a'], 'Forgotten.txt')]),
  )
  await page.getByText(/uploading [1-9]\d? %/).waitFor()
  // `void` keeps the test from waiting for the sign-out to finish. What becomes of First.txt is
  // left open; the test asks about the waiting file.
  await page.evaluate(() => void window.documentPage.UserService.signOut())
  await until(ended).toContain('Forgotten.txt failed')
  await app.signInTo(page)
  await page.evaluate(() => window.documentPage.add([new File(['a'], 'After.txt')]))
  await until(ended).toContain('After.txt stored')
  expect(storedNames()).not.toContain('Forgotten.txt')
})

/** A photo of 12 megapixels, taken upright and stored lying, red above and blue below, with fine white lines. */
const dropPhoto = () =>
  page.evaluateHandle(async () => {
    // Red fills the left half and blue the right. Turned upright by a quarter clockwise, left
    // becomes top, and the white stripes, 12 pixels of every 24, become vertical.
    const canvas = new OffscreenCanvas(4032, 3024)
    const context = canvas.getContext('2d')!
    context.fillStyle = '#f00'
    context.fillRect(0, 0, 2016, 3024)
    context.fillStyle = '#00f'
    context.fillRect(2016, 0, 2016, 3024)
    context.fillStyle = '#fff'
    for (let y = 0; y < 3024; y += 24) context.fillRect(0, y, 4032, 12)
    const stored = new Uint8Array(
      await (await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.95 })).arrayBuffer(),
    )
    const turned = [0xff, 0xe1, 0, 34, 69, 120, 105, 102, 0, 0, 77, 77, 0, 42, 0, 0, 0, 8, 0, 1]
    const byQuarter = [1, 0x12, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0]
    const transfer = new DataTransfer()
    // The added bytes go right behind the two that open every JPEG file, where its metadata
    // belongs. The picture data itself stays as the canvas wrote it.
    const parts = [stored.slice(0, 2), new Uint8Array([...turned, ...byQuarter]), stored.slice(2)]
    transfer.items.add(new File(parts, 'Photo.jpg', { type: 'image/jpeg' }))
    return transfer
  })

/** As people do who want to see more at once. The background is the first to stand. */
async function pressZoomUntilOpen() {
  // The whole function is sent to the browser and runs there, so it can't use anything declared
  // outside itself.
  const find = (name: string) => document.querySelector<HTMLElement>(`.pswp__${name}`)!
  // Clicks at least once and then once per frame, until the background is fully opaque.
  do {
    find('button--zoom').click()
    await new Promise(requestAnimationFrame)
  } while (getComputedStyle(find('bg')).opacity !== '1')
}

test('a photo of 12 megapixels arrives upright, small and sharp, and opens in the viewer, which closes again', async () => {
  const loaded: string[] = []
  page.on('request', (request) => loaded.push(request.url()))
  await page.click('#pick')
  await page.dispatchEvent('.upload', 'drop', { dataTransfer: await dropPhoto() })
  await until(ended).toEqual(['Photo.jpg stored'])

  const photo = filesOfGroup(app.tenants.get('tellimora')!, 'g1').find(({ filename }) => filename === 'Photo.jpg')!
  const bytes = bytesOf(photo)
  // The upright photo has 3024 × 4032 pixels. Scaled until its height is 1536, its width is 3024 ×
  // 1536 / 4032 = 1152, so this also proves that the turn was applied.
  expect(photo).toMatchObject({ width: 1152, height: 1536, mimeType: 'image/jpeg' })
  expect(bytes.length).toBeLessThan(1_000_000)
  const colors = await page.evaluate(
    async (content) => {
      const bitmap = await createImageBitmap(new Blob([Uint8Array.from(content)], { type: 'image/jpeg' }))
      const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')!
      context.drawImage(bitmap, 0, 0)
      // Gives the difference between the brightest and the darkest value of a channel along one
      // row, which crosses the white lines. White and red share a full red channel, so red hardly
      // varies there, while green and blue swing from 0 to 255.
      const row = (y: number) => {
        const { data } = context.getImageData(0, y, bitmap.width, 1)
        const of = (channel: number) => data.filter((_, index) => index % 4 === channel)
        const range = (values: Uint8ClampedArray) => Math.max(...values) - Math.min(...values)
        return { red: range(of(0)), green: range(of(1)), blue: range(of(2)) }
      }
      return { top: row(100), bottom: row(1400) }
    },
    [...bytes],
  )
  // Between the white lines stands pure red above, pure blue below.
  expect(colors.top.red).toBeLessThan(128)
  expect(colors.bottom.blue).toBeLessThan(128)
  // Blurred lines would mix with the colour between them and narrow these ranges, so a high value
  // stands for sharpness.
  expect(Math.min(colors.top.green, colors.top.blue, colors.bottom.green, colors.bottom.red)).toBeGreaterThan(200)

  // With the same check after the click, this shows that the viewer's code is fetched when a
  // picture is opened, not before.
  expect(loaded.join()).not.toContain('photoViewer')
  await page.getByRole('button', { name: 'Image', exact: true }).click()
  await page.locator('.pswp--ui-visible img.pswp__img').first().waitFor()
  expect(loaded.join()).toContain('photoViewer')
  await page.evaluate(pressZoomUntilOpen)
  await page.keyboard.press('Escape')
  await page.locator('.pswp').waitFor({ state: 'detached' })
})

test('where the browser turns what is drawn into noise, no photo leaves, and its user learns what to do', async () => {
  const photo = await dropPhoto()
  const sent: string[] = []
  page.on('request', (request) => isUpload(request.url()) && sent.push(request.url()))
  await page.evaluate(() => {
    // Four random bytes per pixel replace what was drawn. `getRandomValues` throws above 65,536
    // bytes, so this works for areas of up to 16,384 pixels.
    CanvasRenderingContext2D.prototype.getImageData = (_x, _y, width, height) =>
      new ImageData(crypto.getRandomValues(new Uint8ClampedArray(width * height * 4)), width, height)
  })
  await page.click('#pick')
  await page.dispatchEvent('.upload', 'drop', { dataTransfer: photo })
  const popup = page.locator('.zv-popup__box', { hasText: 'This browser hides your pictures' })
  await popup.getByText('Photo.jpg').waitFor()
  // Checked after the popup has appeared, when the decision about the photo has been made.
  expect(sent).toEqual([])
})

test("a video that the browser can't play can be saved", async () => {
  await page.click('#pick')
  await drop([['Crane.MOV', 8]])
  await page.getByRole('button', { name: 'Crane.MOV', exact: true }).click()
  // Listening starts before the click, since a quick download could otherwise begin unnoticed.
  const [download] = await Promise.all([page.waitForEvent('download'), page.getByText('Download file').click()])
  expect(download.suggestedFilename()).toBe('Crane.MOV')
})
