/*
 * Drives Chromium through Playwright, Firefox through BiDi messages on a socket and WebKit through
 * WebDriver requests over HTTP, behind one small set of commands. `startEngine` picks the starter
 * by name and adds the waiting on top: it runs `placeOf` inside the page until an element can be
 * pressed, then hands the coordinates to the mouse. Firefox and WebKit take the same lists of
 * input actions, so they share the builders `mouse`, `wayTo` and `keyboard`. The browser programs
 * run outside this process, so `close` has to be called and awaited at the end.
 */
import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { createServer, type AddressInfo } from 'node:net'
import { fileURLToPath } from 'node:url'
import { chromium } from 'playwright-core'
import { vi } from 'vitest'
import { WebSocket } from 'ws'
import { findChromium } from '../scripts/setup.mjs'

type Place = [x: number, y: number]

/** What all engines can do. */
interface Browser {
  goTo(address: string): Promise<unknown>
  /** As the browser's own button does it. */
  back(): Promise<unknown>
  /** The text that an expression gives in the page. */
  read(expression: string): Promise<string>
  click(x: number, y: number): Promise<unknown>
  drag(from: Place, to: Place): Promise<unknown>
  type(text: string): Promise<unknown>
  /** Done when the browser has ended. */
  close(): Promise<unknown>
}

async function startChromium(folder: string): Promise<Browser> {
  // A persistent context opens with a page of its own, so the first entry is there without
  // waiting.
  const context = await chromium.launchPersistentContext(folder, { executablePath: findChromium(), locale: 'en' })
  const page = context.pages()[0]!
  return {
    goTo: (address) => page.goto(address),
    back: () => page.goBack(),
    read: (expression) => page.evaluate(expression),
    click: (x, y) => page.mouse.click(x, y),
    async drag(from, to) {
      await page.mouse.move(...from)
      await page.mouse.down()
      await page.mouse.move(...to, { steps: 100 })
      await page.mouse.up()
    },
    async type(text) {
      // The brackets in the pattern keep the tabs: 'a\tb' gives 'a', '\t' and 'b'. Tab is pressed
      // as a key, so that it moves the focus.
      for (const part of text.split(/(\t)/))
        await (part === '\t' ? page.keyboard.press('Tab') : page.keyboard.type(part))
    },
    close: () => context.close(),
  }
}

/** Takes the commands of WebDriver BiDi by itself. */
async function startFirefox(folder: string): Promise<Browser> {
  const options = ['--headless', '--no-remote', '--remote-debugging-port=0', '--width=1280', '--height=800']
  const firefox = spawn('firefox-esr', [...options, '--profile', folder])
  // With port 0 Firefox chooses a free port itself, so the address is known only from what it
  // prints.
  const socket = new WebSocket(`${await heard(firefox, /BiDi listening on (\S+)/)}/session`)
  await once(socket, 'open')
  const answers = new Map<number, (answer: any) => void>()
  socket.on('message', (message) => {
    const answer = JSON.parse(String(message))
    answers.get(answer.id)?.(answer)
  })
  async function ask(method: string, parameters: object) {
    // Entries stay in the map after their answer, so its size is a number not used yet: 0 for the
    // first command, then 1. Deleting them would give an id twice.
    const id = answers.size
    const answer = new Promise<any>((resolve) => answers.set(id, resolve))
    socket.send(JSON.stringify({ id, method, params: parameters }))
    const { result, message } = await answer
    if (!result) throw new Error(`${method}: ${message}`)
    return result
  }
  await ask('session.new', { capabilities: {} })
  // In the first tab the address line keeps the focus, and no field would notice that it has it.
  const { context } = await ask('browsingContext.create', { type: 'tab' })
  const act = (device: object) => ask('input.performActions', { context, actions: [device] })
  return {
    goTo: (url) => ask('browsingContext.navigate', { context, url, wait: 'complete' }),
    back: () => ask('browsingContext.traverseHistory', { context, delta: -1 }),
    async read(expression) {
      // The command's `result` describes the value with its type; the plain string lies in `value`
      // below it.
      const { result } = await ask('script.evaluate', { expression, target: { context }, awaitPromise: false })
      return result.value
    },
    click: (x, y) => act(mouse([x, y])),
    drag: (from, to) => act(mouse(from, ...wayTo(to))),
    type: (text) => act(keyboard(text)),
    // Listening begins before the command is sent, or the end could come before anybody waits for
    // it.
    close: () => Promise.all([once(firefox, 'close'), ask('browser.close', {})]),
  }
}

/** Needs a screen, and a program that passes on the commands of WebDriver. */
async function startWebKit(folder: string): Promise<Browser> {
  const screen = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1280x800x24', '-nolisten', 'tcp'])
  // Xvfb picks a free display and writes its number to standard output. The line break in the
  // pattern makes sure that the number is complete: '12' in two pieces must not be read as 1.
  const DISPLAY = `:${await heard(screen, /(\d+)\n/)}`
  const port = await findFreePort()
  const driver = spawn('WebKitWebDriver', [`--port=${port}`], { env: { ...process.env, DISPLAY } })
  async function ask(method: string, path: string, body?: object) {
    const answer = await fetch(`http://127.0.0.1:${port}${path}`, { method, body: body && JSON.stringify(body) })
    const { value } = (await answer.json()) as any
    if (!answer.ok) throw new Error(`${path}: ${value.error} ${value.message}`)
    return value
  }
  // Until the driver listens, `fetch` fails and the question is asked again.
  await vi.waitFor(() => ask('GET', '/status'), { timeout: 60_000 })
  const browser = {
    binary: '/usr/bin/gjs',
    args: ['-m', fileURLToPath(new URL('webkit.mjs', import.meta.url)), folder],
  }
  const capabilities = { alwaysMatch: { 'webkitgtk:browserOptions': browser } }
  const session = `/session/${(await ask('POST', '/session', { capabilities })).sessionId}`
  const act = (device: object) => ask('POST', `${session}/actions`, { actions: [device] })
  return {
    goTo: (url) => ask('POST', `${session}/url`, { url }),
    back: () => ask('POST', `${session}/back`, {}),
    // WebDriver runs the body of a function, so without `return` no value would come back.
    read: (expression) => ask('POST', `${session}/execute/sync`, { script: `return ${expression}`, args: [] }),
    click: (x, y) => act(mouse([x, y])),
    drag: (from, to) => act(mouse(from, ...wayTo(to))),
    type: (text) => act(keyboard(text)),
    async close() {
      const ended = once(driver, 'close') // its output ends with that of the browser
      // The session ends while the driver can still answer, and the screen goes last, because the
      // browser needs it until its own end.
      await ask('DELETE', session)
      driver.kill()
      await ended
      screen.kill()
    },
  }
}

/**
 * Without `moves` this is a click; with those of `wayTo` the button stays down on the way, which
 * makes it a drag.
 */
const mouse = ([x, y]: Place, ...moves: object[]) => ({
  type: 'pointer',
  id: 'mouse',
  actions: [
    { type: 'pointerMove', x, y },
    { type: 'pointerDown', button: 0 },
    ...moves,
    { type: 'pointerUp', button: 0 },
  ],
})

/** Lists look every 50 ms where the mouse is. */
const wayTo = ([x, y]: Place) => [
  { type: 'pointerMove', x, y, duration: 300 },
  { type: 'pointerMove', x, y: y + 1, duration: 100 },
  { type: 'pause', duration: 100 },
]

const [TAB, ENTER] = ['\uE004', '\uE007']
/**
 * Each character is pressed and released: 'a\t' gives four actions. The spread splits by code
 * points, so a character made of two units stays whole.
 */
const keyboard = (text: string) => ({
  type: 'key',
  id: 'keyboard',
  actions: [...text.replaceAll('\t', TAB).replaceAll('\n', ENTER)].flatMap((value) => [
    { type: 'keyDown', value },
    { type: 'keyUp', value },
  ]),
})

/** Waits until a program says something of this kind. */
function heard(program: ChildProcess, pattern: RegExp) {
  let output = ''
  return new Promise<string>((resolve, reject) => {
    // The listeners stay after the match and go on reading; otherwise a full pipe could stop the
    // program.
    for (const stream of [program.stdout!, program.stderr!])
      stream.on('data', (data) => {
        output += String(data)
        // A line may come in pieces, so the pattern is tried on the whole output so far. Once
        // resolved, a later exit changes nothing.
        const found = pattern.exec(output)
        if (found) resolve(found[1]!)
      })
    program.once('error', reject)
    program.once('exit', () => reject(new Error(`${program.spawnfile} has ended: ${output}`)))
  })
}

async function findFreePort() {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  // The port must be free again before another program can take it.
  await new Promise((closed) => server.close(closed))
  return port
}

const starts = { Chromium: startChromium, Firefox: startFirefox, WebKit: startWebKit }

/** A browser of this engine, as somebody uses it. What it stores lies in the folder. */
export async function startEngine(name: keyof typeof starts, folder: string) {
  const browser = await starts[name](folder)

  /** Waits for a thing with these words, and tells where it is. */
  const see = (selector: string, words = '') =>
    vi.waitFor(
      async () => {
        // The page gets the source text of `placeOf` and its arguments as JSON. That function must
        // therefore use nothing from this module.
        const place = await browser.read(`(${String(placeOf)})(${JSON.stringify(selector)}, ${JSON.stringify(words)})`)
        // Throwing makes `waitFor` try again after 50 ms; after a minute this message is what the
        // test reports.
        if (!place) throw new Error(`Nobody can press "${selector}" with "${words}"`)
        return place.split(' ').map(Number) as [number, number]
      },
      { timeout: 60_000, interval: 50 },
    )
  return {
    see,
    press: async (selector: string, words?: string) => browser.click(...(await see(selector, words))),
    drag: browser.drag,
    type: browser.type,
    read: browser.read,
    back: browser.back,
    /** Loads the page anew. */
    async open(address: string) {
      // An address that differs only after the `#` would not load the document again, so a blank
      // page goes between.
      await browser.goTo('about:blank')
      await browser.goTo(address)
    },
    close: browser.close,
  }
}

/** The middle of the first one that stands still in sight, with nothing over it. */
function placeOf(selector: string, words: string) {
  for (const element of document.querySelectorAll<HTMLElement>(selector)) {
    const { x, y, width, height } = element.getBoundingClientRect()
    const middle = [Math.round(x + width / 2), Math.round(y + height / 2)] as const
    const isNamed = (element.getAttribute('aria-label') ?? (element.textContent || element.title)).includes(words)
    // An animation around the element moves it too, and `contains` is also true for the element
    // itself.
    const moves = document.getAnimations().some(({ effect }) => (effect as KeyframeEffect).target?.contains(element))
    if (!isNamed || moves || element.matches(':disabled')) continue
    // Only the topmost element at this point would get the press. Outside the window there is
    // none, and `contains(null)` is false.
    if (element.contains(document.elementFromPoint(...middle))) return middle.join(' ')
  }
  return ''
}
