// The benchmark's part for an old phone on a slow line: how long people wait there, and what is loaded until then.
import { performance } from 'node:perf_hooks'

const PHONE = {
  viewport: { width: 390, height: 844 },
  hasTouch: true,
  isMobile: true,
  userAgent:
    'Mozilla/5.0 (Linux; Android 13) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/140.0.0.0 Mobile Safari/537.36',
}
const SLOW_LINE = { offline: false, latency: 400, downloadThroughput: 200_000, uploadThroughput: 94_000 }
const SLOWER_PROCESSOR = { rate: 4 }

const FORM = 'input[name=username]'
const WAY_TO_FORM = [
  ['header button', 'Sign in'],
  ['button', 'Use your own password'],
  ['.choices button', 'Sign in'],
]
const SUBMIT = ['button[type=submit]']
const CHATS = '[data-ready=home] li button'

/** Milliseconds, requests and KB of each step. */
const budgets = {
  'the sign-in form at the first visit': [3300, 24, 260],
  'the first start page': [2500, 35, 100],
  'the start page when the app is opened again': [1000, 10, 5],
  'a stored chat': [300, 5, 5],
  'a post': [1000, 10, 30],
}

async function openPhone(browser) {
  const page = await (await browser.newContext(PHONE)).newPage()
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Network.enable')
  await devtools.send('Network.emulateNetworkConditions', SLOW_LINE)
  await devtools.send('Emulation.setCPUThrottlingRate', SLOWER_PROCESSOR)
  const asked = new Set()
  let received = 0
  devtools.on('Network.requestWillBeSent', ({ requestId, request }) => {
    if (request.url.startsWith('http')) asked.add(requestId)
  })
  devtools.on('Network.requestServedFromCache', ({ requestId }) => asked.delete(requestId))
  devtools.on('Network.responseReceived', ({ requestId, response }) => {
    if (response.fromDiskCache) asked.delete(requestId)
  })
  devtools.on('Network.dataReceived', ({ encodedDataLength }) => (received += encodedDataLength))
  async function measure(work) {
    asked.clear()
    received = 0
    const start = performance.now()
    await work()
    return [performance.now() - start, asked.size, received / 1024]
  }
  return { page, measure }
}

/** Presses what the selectors and texts name, each as soon as it is there, and waits for what the last one leads to. */
export const press = (page, presses, shown) =>
  page.evaluate(
    async ([pressed, last]) => {
      const isSeen = (element) => element.checkVisibility({ visibilityProperty: true })
      async function see(selector, text = '') {
        const end = performance.now() + 60_000
        while (performance.now() < end) {
          const found = [...document.querySelectorAll(selector)].find(
            (element) => element.textContent.includes(text) && isSeen(element),
          )
          if (found) return found
          await new Promise((resolve) => setTimeout(resolve, 20)) // watching each frame would slow the page down
        }
        throw new Error(`There is no ${selector} "${text}" at ${location.hash}`)
      }
      for (const [selector, text] of pressed) (await see(selector, text)).click()
      await see(...[last].flat())
    },
    [presses, shown],
  )

async function fillForm(page, { name, password }) {
  await page.locator(FORM).fill(name)
  await page.locator('input[name=password]').fill(password)
  await page.waitForTimeout(3000) // people take longer to type
}

/** The start page, just signed in. */
export async function openHome(browser, address, person) {
  const { page } = await openPhone(browser)
  await page.goto(address)
  await press(page, WAY_TO_FORM, FORM)
  await fillForm(page, person)
  await press(page, [SUBMIT], CHATS)
  return page
}

/** One person's way from the first visit to a post; gives the figures of each step. */
async function walk(browser, address, person) {
  const { page, measure } = await openPhone(browser)
  const open = async (presses, shown) => {
    await page.goto(address, { waitUntil: 'commit' })
    await press(page, presses, shown)
  }
  const openChat = () => press(page, [[CHATS, person.chat]], '.zv-message')
  const form = await measure(() => open(WAY_TO_FORM, FORM))
  await fillForm(page, person)
  const firstStart = await measure(() => press(page, [SUBMIT], CHATS))
  await openChat()
  await page.waitForTimeout(3000) // it is stored by then
  for (let opening = 0; opening < 2; opening++) {
    await page.goto('about:blank')
    await open([], CHATS) // browsers keep what they have compiled from the second time on
    await page.waitForTimeout(3000)
  }
  await page.goto('about:blank')
  const start = await measure(() => open([], CHATS))
  await page.waitForTimeout(5000) // the start is over
  const storedChat = await measure(openChat)
  await page.evaluate(() => void (location.hash = '/dashboard'))
  await press(page, [], '.dashboard__posts article')
  await page.waitForTimeout(1000)
  const post = await measure(() => press(page, [['.dashboard__posts article']], '.zv-article'))
  await page.context().close()
  return [form, firstStart, start, storedChat, post]
}

export const median = (values) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]
const inWords = ([time, requests, size]) =>
  `${Math.round(time)} ms, ${Math.round(requests)} requests, ${Math.round(size)} KB`

/** The rows of the table. */
export async function benchPhone(browser, address, person, runs) {
  const walks = []
  for (let run = 0; run < runs; run++) walks.push(await walk(browser, address, person))
  return Object.entries(budgets).map(([name, budget], step) => ({
    name: `Old phone, slow line: ${name}`,
    value: inWords(budget.map((_, figure) => median(walks.map((steps) => steps[step][figure])))),
    budget: inWords(budget),
  }))
}
