// @vitest-environment node
import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Browser, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { findChromium } from '../scripts/setup.mjs'
import { PASSWORD } from './support'

/**
 * Runs the built server as a separate process and kills it while two people write to each other in
 * a real browser. The data folder outlives each process, so what a new server knows of earlier
 * messages can only come from there or from the browsers. The variables below are shared: start
 * replaces the process and the port, and kill has to have ended before the next start.
 */
const data = mkdtempSync(join(tmpdir(), 'tellimora-'))
let browser: Browser
let server: ChildProcess
/**
 * With 0 the system picks a free port. The first start puts the real number here, so later starts
 * ask for the same one and open pages can connect again.
 */
let port = '0'
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findChromium() })
  await start()
})
// The folder goes last, when no server can write to it any more.
afterAll(async () => {
  await browser.close()
  await kill('SIGTERM')
  rmSync(data, { recursive: true })
})

/** The server as people start it, on the same port each time. */
async function start() {
  const env = { ...process.env, PORT: port, DATA: data, DEMO_PASSWORD: PASSWORD }
  server = spawn(process.execPath, ['dist-backend/main.js'], { env, stdio: ['ignore', 'pipe', 'inherit'] })
  // Begins empty with each start, so the words of an earlier server cannot be taken for a sign
  // that this one is ready.
  let output = ''
  server.stdout!.on('data', (text) => (output += String(text)))
  await vi.waitFor(() => expect(output).toContain('Sign in with'), { timeout: 60_000 })
  // Relies on the address being printed before or together with the awaited words; otherwise
  // nothing matches and the start fails here.
  port = /http:\/\/localhost:(\d+)/.exec(output)![1]!
}

/**
 * Listens for the end before sending the signal, so the event cannot be missed. Waiting for it
 * also frees the port and the data for the next process.
 */
async function kill(signal: NodeJS.Signals) {
  const ended = once(server, 'exit')
  server.kill(signal)
  await ended
}

/**
 * Each person gets a context of their own, so that the two sessions don't share cookies or
 * storage. The page is returned only once the chat is connected.
 */
async function openChat(name: string) {
  const page = await (await browser.newContext({ locale: 'en' })).newPage()
  page.setDefaultTimeout(20_000)
  await page.goto(`http://localhost:${port}/`)
  await page.locator('#public-navbar').getByRole('button', { name: 'Sign in' }).click()
  await page.getByRole('button', { name: 'Use your own password' }).click()
  await page.locator('.choices').getByRole('button', { name: 'Sign in' }).click()
  await page.locator('input[name=username]').fill(`${name}@demo.example`)
  await page.locator('input[name=password]').fill(PASSWORD)
  await page.locator('input[name=password]').press('Enter')
  await page.waitForURL(/#\/dashboard/)
  await page.goto(`http://localhost:${port}/#/group/messages?groupId=g1`)
  await page.locator('.connected').waitFor({ state: 'attached' })
  return page
}

/**
 * Cuts the line out of all the text around it, such as names and times, and drops messages without
 * one. As all digits are taken, "tom says 11" is not mistaken for "tom says 1".
 */
const textsOf = async (page: Page, name: string) =>
  (await page.locator('.zv-message').allTextContents()).flatMap(
    (text) => new RegExp(`${name} says \\d+`).exec(text) ?? [],
  )

/** Until both have written so many lines. The server is killed once in so many, in the middle of whatever it does. */
const LINES = 12
const KILLED_EVERY = 4

test('people go on talking while the server is killed and started again: every message arrives once and in order', async () => {
  const names = ['tom', 'mara']
  const pages = await Promise.all(names.map(openChat))
  const linesOf = (name: string) => Array.from({ length: LINES }, (_, line) => `${name} says ${line}`)
  const say = async (page: Page, line: string) => {
    await page.getByRole('textbox', { name: /Send a message|Nachricht schreiben/ }).click()
    await page.keyboard.type(line)
    await page.keyboard.press('Enter')
  }
  const talk = async (page: Page, name: string) => {
    for (const [index, line] of linesOf(name).entries()) {
      await say(page, line)
      if (name === 'tom' && index % KILLED_EVERY === 1) await kill('SIGKILL').then(start)
    }
  }
  await Promise.all(names.map((name, index) => talk(pages[index]!, name)))
  for (const page of pages) {
    // Comparing whole lists makes a lost, a doubled and a swapped line fail alike. Each writer is
    // checked alone, since how the lines of both mix is not fixed.
    for (const name of names) await expect.poll(() => textsOf(page, name)).toEqual(linesOf(name))
    expect(page.url()).toContain('groupId=g1') // nobody was signed out
  }

  const [tom, mara] = pages
  // Now the server is surely gone before the line is written: it has to be marked as waiting and
  // reach mara after the start, without being sent again by hand.
  await kill('SIGKILL')
  await say(tom!, 'tom says 100')
  await tom!.getByRole('button', { name: 'Waiting to be sent' }).waitFor()
  await start()
  await expect.poll(() => textsOf(mara!, 'tom')).toEqual([...linesOf('tom'), 'tom says 100'])
})
