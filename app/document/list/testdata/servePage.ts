import type { BrowserContextOptions, Page } from 'playwright-core'
import { PASSWORD } from '../../../../backend/testClient'
import { servePage } from '@/testing/servePage'
import type {} from './page'

/** The page in a real browser, with a back end of its own and somebody signed in. */
export async function startDocumentPage() {
  const site = await servePage(new URL('page.ts', import.meta.url), { backend: {} })

  const signInTo = (page: Page) =>
    page.evaluate(
      (password) => window.documentPage.AuthDataService.signIn('tom@demo.example', undefined, password, false),
      PASSWORD,
    )

  async function open(options?: BrowserContextOptions) {
    const { page } = await site.open(options)
    await page.locator('#pick').waitFor()
    await signInTo(page)
    return page
  }

  return { ...site.server, open, signInTo, stop: site.stop }
}
