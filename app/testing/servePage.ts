import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { quasar } from '@quasar/vite-plugin'
import vue from '@vitejs/plugin-vue'
import { chromium, type BrowserContext, type BrowserContextOptions, type Page, type Route } from 'playwright-core'
import { build, type Plugin, type Rollup } from 'vite'
import { startTestServer } from '../../backend/testClient'
import type { ServerOptions } from '../../backend/server'
import { namedWidths } from '../../styles/namedWidths'
import { findChromium } from '../../scripts/setup.mjs'

const TYPES: Record<string, string> = { js: 'text/javascript', css: 'text/css', json: 'application/json' }

interface PageOptions {
  /** What stands in the page beside its script. */
  body?: string
  /** Without this what isn't part of the page is not there. */
  backend?: ServerOptions
}

/**
 * A page of a test's own in a real browser: the parts of the app that a module (its URL) or the text of a script puts
 * together, with a back end when the test needs one.
 */
export async function servePage(source: URL | string, { body = '<div id="app"></div>', backend }: PageOptions = {}) {
  const files = await buildPage(source, body)
  const folder = backend && (await write(files))
  const [browser, server] = await Promise.all([
    chromium.launch({ executablePath: findChromium() }),
    folder ? startTestServer({ folder, testSwitches: true, ...backend }) : undefined,
  ])

  function answer(route: Route) {
    const { hostname, pathname } = new URL(route.request().url())
    const content = /^(localhost|plain\.example)$/.test(hostname) ? files.get(pathname) : undefined
    if (content === undefined) return route.fulfill({ status: 404 })
    const contentType = TYPES[pathname.split('.').at(-1)!] ?? 'text/html'
    return route.fulfill({ body: Buffer.from(content), contentType })
  }

  const serve = (context: BrowserContext) => context.route('**', answer)

  /** A browser profile of its own; the page lies at "http://localhost/", or where its back end is. */
  async function openProfile(options: BrowserContextOptions = {}) {
    const context = await browser.newContext({
      bypassCSP: true,
      locale: 'en',
      viewport: { width: 900, height: 800 },
      ...options,
    })
    if (!server) await serve(context)
    return context
  }

  /** The page in a profile of its own, and the paths that it has asked for. */
  async function open(options?: BrowserContextOptions) {
    const page = await (await openProfile(options)).newPage()
    const asked: string[] = []
    page.on('request', (request) => asked.push(new URL(request.url()).pathname))
    await page.goto(server?.origin ?? 'http://localhost/')
    return { page, asked }
  }

  async function stop() {
    await browser.close()
    await server?.stop()
    if (folder) await rm(folder, { recursive: true })
  }
  return { open, openProfile, serve, stop, server: server! }
}

/** Waits until everything that the page knows already is on the screen. */
export const rendered = (page: Page) =>
  page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))))

const pageScript = (script: URL | string): Plugin => ({
  name: 'page-script',
  resolveId: (id) => (id === 'page-script' ? id : undefined),
  load: (id) => (id === 'page-script' ? String(script) : undefined),
})

async function buildPage(source: URL | string, body: string) {
  const { output } = (await build({
    configFile: false,
    logLevel: 'error',
    plugins: [
      vue({ features: { optionsAPI: false } }),
      quasar({ autoImportComponentCase: 'pascal' }),
      namedWidths(),
      pageScript(source),
    ],
    resolve: { alias: { '@': fileURLToPath(new URL('..', import.meta.url)).replace(/\/$/, '') } },
    define: { __PROFILE__: '"tellimora"', __TARGET__: '"browser"', __BACKEND__: 'undefined', __DEVELOPMENT__: 'false' },
    build: {
      write: false,
      target: 'es2022',
      rollupOptions: { input: source instanceof URL ? fileURLToPath(source) : 'page-script' },
    },
  })) as Rollup.RollupOutput
  const files = new Map<string, string | Uint8Array>(
    output.map((file) => [`/${file.fileName}`, file.type === 'chunk' ? file.code : file.source]),
  )
  const entry = output[0]
  const styles = [...(entry.viteMetadata?.importedCss ?? [])].map((name) => `<link rel="stylesheet" href="/${name}">`)
  files.set(
    '/',
    `<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width">${styles.join('')}
     <body>${body}<script type="module" src="/${entry.fileName}"></script>`,
  )
  return files
}

/** For the back end, which serves a folder. */
async function write(files: Map<string, string | Uint8Array>) {
  const folder = await mkdtemp(join(tmpdir(), 'page-'))
  for (const [path, content] of files) {
    const file = join(folder, path === '/' ? 'index.html' : path)
    await mkdir(dirname(file), { recursive: true })
    await writeFile(file, content)
  }
  return folder
}
