import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { chromium, type Browser, type Page } from 'playwright-core'
import { build, type Rollup } from 'vite'
import type {} from './page'
import { PASSWORD, startTestServer } from '../../../../backend/testClient'
import { pageBuild } from '@/testing/pageBuild'
import { findChromium } from '../../../../scripts/setup.mjs'

/** The page in a real browser, with a back end of its own. */
export async function startDocumentPage() {
  const folder = await mkdtemp(join(tmpdir(), 'documents-'))
  const { output } = (await build({
    ...pageBuild(),
    build: {
      outDir: folder,
      target: 'es2022',
      rollupOptions: {
        input: fileURLToPath(new URL('page.ts', import.meta.url)),
        output: {
          entryFileNames: 'page.js',
          assetFileNames: 'assets/[name].[ext]',
          chunkFileNames: 'assets/[name].js',
        },
      },
    },
  })) as Rollup.RollupOutput
  const styles = output.flatMap(({ fileName }) =>
    fileName.endsWith('.css') ? `<link rel="stylesheet" href="/${fileName}">` : [],
  )
  await writeFile(
    join(folder, 'index.html'),
    `<!doctype html><meta name="viewport" content="width=device-width">${styles.join('')}
    <body><div id="app"></div><script type="module" src="/page.js"></script>`,
  )
  const server = await startTestServer({ folder, testSwitches: true })
  const browser: Browser = await chromium.launch({ executablePath: findChromium() })

  const signInTo = (page: Page) =>
    page.evaluate(
      (password) => window.documentPage.AuthDataService.signIn('tom@demo.example', undefined, password, false),
      PASSWORD,
    )

  async function open(options: Parameters<Browser['newContext']>[0] = {}) {
    const context = await browser.newContext({ locale: 'en', ...options })
    context.setDefaultTimeout(8000)
    const page = await context.newPage()
    await page.goto(server.origin)
    await page.locator('#pick').waitFor()
    await signInTo(page)
    return page
  }

  return {
    ...server,
    open,
    signInTo,
    async stop() {
      await browser.close()
      await server.stop()
      await rm(folder, { recursive: true })
    },
  }
}
