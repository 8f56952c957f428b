// `npm run bench`: the figures of the app's speed, measured on the built app in the real browser.
import { performance } from 'node:perf_hooks'
import { longestTask, openChat, storeMessages, timeOfMessage, timeOfOpening } from './benchChat.mjs'
import { benchPhone, median } from './benchPhone.mjs'
import { benchPresses } from './benchPresses.mjs'
import { benchServer, startServer } from './benchServer.mjs'
import { adminScreens, memberScreens, timesOfScreen } from './benchScreens.mjs'
import { buildApp, buildBackend, install, provideChromium } from './setup.mjs'

install()
buildApp()
buildBackend()
const executablePath = provideChromium()
/**
 * Imported here and not at the top, since static imports are resolved before install() could run.
 */
const { chromium } = await import('playwright-core')

const PASSWORD = 'Bench-password-1'
/**
 * An odd number, so that the median is a time really measured: of 5 sorted ones the third. Screens
 * and presses get one more run ahead, which isn't counted.
 */
const RUNS = 5

const much = { DEMO_USERS: '3000', DEMO_GROUPS: '500', DEMO_EVENTS: '500', DEMO_POSTS: '2000' }

const rows = []
/**
 * The budget is only printed beside the value. Nothing here compares the two, so a slow run still
 * ends with the table.
 */
const report = (name, value, unit, budget) =>
  rows.push({ name, value: `${Math.round(value)} ${unit}`, budget: `${budget} ${unit}` })

/** Signs in as people do, from the start screen on. */
async function signIn(page, name) {
  await page.locator('input[name=username]').fill(`${name}@demo.example`)
  await page.locator('input[name=password]').fill(PASSWORD)
  await page.locator('button[type=submit]').click()
  await page.waitForURL(/dashboard/)
}

async function showSignIn(page, address) {
  await page.goto(address)
  await page.waitForLoadState('networkidle') // all that visitors see first
  // Buttons in the header and among the choices share this name. Each locator keeps to its own
  // area, as Playwright refuses to click when several elements match.
  await page.getByRole('banner').getByRole('button', { name: 'Sign in' }).click()
  await page.getByRole('button', { name: 'Use your own password' }).click()
  await page.locator('.choices').getByRole('button', { name: 'Sign in' }).click()
  await page.locator('input[name=username]').waitFor()
}

const server = await startServer({ ...much, DATA: '', DEMO_PASSWORD: PASSWORD })
const browser = await chromium.launch({ executablePath })
try {
  const page = await (await browser.newContext()).newPage()
  const network = await page.context().newCDPSession(page)
  await network.send('Network.enable')
  const scripts = new Map()
  // Grows over both steps, so the figure for the home screen includes that of the sign-in screen.
  let received = 0
  // Scripts have to be noted here, as the events with the data carry neither type nor address.
  // "/en-1a.js" and "/de_x-1a.js" are left out, "/index-1a.js" counts.
  network.on('Network.responseReceived', ({ requestId, response, type }) => {
    // The texts of the one language in use are extra.
    if (type === 'Script' && !/\/(en|de)(_\w+)?-[^/]*$/.test(response.url)) scripts.set(requestId, response.url)
  })
  // Headers don't count: they weigh a sixth of it here, and next to nothing behind a server with HTTP/2.
  network.on('Network.dataReceived', ({ requestId, encodedDataLength }) => {
    if (scripts.has(requestId)) received += encodedDataLength
  })

  await showSignIn(page, server.address)
  await page.waitForLoadState('networkidle')
  report('Compressed script up to the sign-in screen', received / 1024, 'KB', 210)

  await signIn(page, 'tom')
  await page.waitForLoadState('networkidle')
  report('Compressed script up to the home screen', received / 1024, 'KB', 285)
  report('Scripts up to the home screen', scripts.size, 'files', 40)

  const reloads = []
  for (let run = 0; run < RUNS; run++) {
    const start = performance.now()
    await page.reload({ waitUntil: 'commit' })
    await page.locator('[data-ready=home]').waitFor()
    reloads.push(performance.now() - start)
  }
  report('Reload to a usable home screen', median(reloads), 'ms', 500)

  // storeMessages builds on what the app has stored of chat g1, so the chat has to be opened once
  // before.
  await openChat(page)
  await page.waitForTimeout(2000) // it is stored by then
  const openings = []
  for (let run = 0; run < RUNS; run++) {
    // Replaces the 10,000 old messages of the run before, so each run starts from the same amount.
    // It also leaves the page on the home screen, where timeOfOpening clicks.
    await storeMessages(page, server.address, 'g1')
    await page.waitForTimeout(3000) // the start is over
    openings.push(await timeOfOpening(page))
  }
  report('Opening a chat with stored messages', median(openings), 'ms', 100)

  const other = await (await browser.newContext()).newPage()
  await showSignIn(other, server.address)
  await signIn(other, 'mara')
  for (const [reader, screens] of [
    [page, memberScreens],
    [other, adminScreens],
  ])
    for (const screen of screens) report(screen.name, median(await timesOfScreen(reader, screen, RUNS)), 'ms', 300)
  await Promise.all([page, other].map((reader) => reader.evaluate(() => void (location.hash = '/dashboard'))))
  await openChat(page)
  await openChat(other)
  const messages = []
  // The number makes each text new: timeOfMessage looks for it in the last message, where a
  // repeated text would be found before it is sent.
  for (let run = 0; run < RUNS; run++) messages.push(await timeOfMessage(page, other, `Message ${run}.`))
  report('A message from one browser to another', median(messages), 'ms', 100)
  // longestTask looks at the main threads of all pages in the browser, so this one would add its
  // own tasks if it stayed open.
  await other.close()

  await storeMessages(page, server.address, 'g6')
  await openChat(page)
  await page.locator('.composer [contenteditable=true]').click()
  await page.waitForTimeout(2000)
  // 43 characters five times are 215 keys, which at 20 ms each take more than four seconds.
  const typed = 'Everybody types a little longer than that. '.repeat(5)
  const task = await longestTask(page, () => page.keyboard.type(typed, { delay: 20 }))
  report('Longest task while typing', task, 'ms', 50)

  const person = { name: 'tom@demo.example', password: PASSWORD, chat: 'Project Harbour' }
  rows.push(...(await benchPhone(browser, server.address, person, RUNS)))
  for (const [name, time] of await benchPresses(browser, server.address, person, RUNS))
    report(`Old phone, a press: ${name}`, time, 'ms', 100)

  report('Start of the server, 3,000 users', server.time, 'ms', 5000)
} finally {
  await browser.close()
  await server.stop()
}
// Runs servers of its own, after the browser and the first server have ended and take no more
// processor time from them.
await benchServer(report)
console.table(rows)
