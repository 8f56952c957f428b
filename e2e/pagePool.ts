import type { BrowserContextOptions, Disposable, Page } from 'playwright-core'

/** Methods whose effect outlives the document that is open: the next test would meet it. */
const LASTING = /^(add(?!Listener)|down$|emulate|expose|grant|install|new|on|pause|prepend|route|set)/

/** What the processes of pages keep in memory stays small. */
const TESTS_OF_A_PAGE = 12
const SPARE_PAGES = 3
/** In milliseconds: browsers can leave a clean-up without an answer. */
const LONGEST_CLEAN_UP = 20_000

type Lent = Awaited<ReturnType<typeof watch>>

/**
 * Pages for tests. A new one starts a process and compiles the app anew, half the work of a short journey. So one that can
 * be cleaned of all that its test did serves the next test that asks for the same options.
 */
export function createPagePool(origin: string, open: (options: BrowserContextOptions) => Promise<Page>) {
  const lent: Lent[] = []
  const spare: Lent[] = []

  async function lend(options: BrowserContextOptions = {}) {
    const key = JSON.stringify(options)
    const index = spare.findIndex((each) => each.key === key)
    const next = index < 0 ? await watch(await open(options), key, origin) : spare.splice(index, 1)[0]!
    lent.push(next)
    return next.page
  }

  /** To be called after a test. One that has failed may still be pressing buttons: its pages close. */
  async function takeBack(hasPassed: boolean) {
    const close = ({ page }: Lent) => page.context().close()
    async function take(each: Lent) {
      const isLate = new Promise<boolean>((resolve) => setTimeout(resolve, LONGEST_CLEAN_UP, false))
      const cleaned = () => Promise.race([each.clean().catch(() => false), isLate])
      const isClean = hasPassed && ++each.tests < TESTS_OF_A_PAGE && (await cleaned())
      if (isClean) spare.unshift(each)
      else await close(each)
    }
    await Promise.all(lent.splice(0).map(take))
    await Promise.all(spare.splice(SPARE_PAGES).map(close))
  }

  return { lend, takeBack }
}

async function watch(page: Page, key: string, origin: string) {
  const context = page.context()
  const session = await context.newCDPSession(page)
  const made = recordLasting([page, page.keyboard, page.mouse, context, context.clock])

  /** Makes the page as good as new, and tells whether it is. */
  async function clean() {
    const lasting = (await Promise.all(made)) as (Partial<Disposable> | undefined)[]
    if (page.isClosed() || context.pages().length > 1 || !lasting.every((each) => each?.dispose)) return false
    for (const each of lasting) await each!.dispose!()
    made.length = 0
    await page.goto(`${origin}/version.json`) // the app ends, its process stays
    await page.mouse.move(-1, -1)
    await page.evaluate(() => [localStorage, sessionStorage].forEach((storage) => storage.clear()))
    await session.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' })
    await context.clearCookies()
    const { cookies, origins } = await context.storageState({ indexedDB: true })
    await page.goto('about:blank')
    await session.send('Page.resetNavigationHistory')
    return !cookies.length && !origins.length
  }
  return { page, key, tests: 0, clean }
}

/** What the lasting methods of these objects return from now on. */
function recordLasting(owners: object[]) {
  const made: unknown[] = []
  for (const owner of owners as Record<string, (...parameters: unknown[]) => unknown>[])
    for (const name of namesIn(owner).filter((each) => LASTING.test(each))) {
      const method = owner[name]!.bind(owner)
      owner[name] = (...parameters) => made[made.push(method(...parameters)) - 1]
    }
  return made
}

const namesIn = (owner: object | null): string[] =>
  owner ? [...new Set([...Object.getOwnPropertyNames(owner), ...namesIn(Object.getPrototypeOf(owner))])] : []
