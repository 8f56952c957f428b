/*
 * Builds `page.ts` with Vite into memory, launches one Chromium and answers its requests from a
 * map of path to content. `servePage` does the slow part once; each `openPage` then gives a page
 * in a context of its own, along with the list of paths it asked for. The caller ends the browser
 * with `close`.
 */
import { fileURLToPath } from 'node:url'
import { chromium, type BrowserContextOptions } from 'playwright-core'
import { build } from 'vite'
import { findChromium } from '../../../../scripts/setup.mjs'

const ORIGIN = 'http://localhost'
const TYPES: Record<string, string> = { js: 'text/javascript', css: 'text/css', json: 'application/json' }
/** Builds the page and opens it in a real browser, without a server: what isn't part of it is not there. */
export async function servePage() {
  const input = fileURLToPath(new URL('page.ts', import.meta.url))
  const result = await build({
    logLevel: 'error',
    define: { __DEVELOPMENT__: 'false' },
    build: { write: false, rollupOptions: { input } },
  })
  // A build gives one result or several; a watcher, which the types also allow, has no `output`.
  const output = (Array.isArray(result) ? result : [result]).flatMap((part) => ('output' in part ? part.output : []))
  const entry = output.find((file) => file.type === 'chunk' && file.isEntry)!
  const files = new Map<string, string | Uint8Array>(
    output.map((file) => [`/${file.fileName}`, file.type === 'chunk' ? file.code : file.source]),
  )
  const style = output.find((file) => /page.*\.css$/.test(file.fileName))
  files.set(
    '/',
    `<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width">
     <link rel="stylesheet" href="/${style?.fileName}"><div id="app"></div>
     <script type="module" src="/${entry.fileName}"></script>`,
  )
  const browser = await chromium.launch({ executablePath: findChromium() })

  async function openPage(options: BrowserContextOptions = {}) {
    const context = await browser.newContext({ viewport: { width: 900, height: 800 }, ...options })
    const page = await context.newPage()
    // Paths that end in a 404 are listed too, and so are those of other origins.
    const asked: string[] = []
    await page.route('**', (route) => {
      const { origin, pathname } = new URL(route.request().url())
      asked.push(pathname)
      const body = origin === ORIGIN ? files.get(pathname) : undefined
      // Compared with undefined, as an empty file is still a file.
      if (body === undefined) return route.fulfill({ status: 404 })
      // The path `/` has no ending and so falls back to HTML.
      const contentType = TYPES[pathname.split('.').at(-1)!] ?? 'text/html'
      return route.fulfill({ body: Buffer.from(body), contentType })
    })
    await page.goto(`${ORIGIN}/`)
    await page.waitForFunction('"settings" in window')
    return { page, asked }
  }

  return { openPage, close: () => browser.close() }
}
