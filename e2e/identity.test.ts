// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { claimsIn } from '../backend/testClient'
import { PASSWORD, START, useApp } from './support'

/**
 * One browser page is led from person to person, by signing in and out, by links with codes, by
 * the settings and by a company account. After each change the name on screen is compared with the
 * ids in the tokens that the page sends. The entries of `ways` form a chain: what one returns as
 * the name on screen is handed to the next. A second test ends a session while a menu or a picture
 * lies over the page, and expects that to go as well.
 */
const app = useApp()

const people = { tom: 'Keller, Tom', mara: 'Lindt, Mara' }
/**
 * Gives a key of `people` that is not the one signed in: "Keller, Tom" gives mara, while "Lindt,
 * Mara", a guest or nobody gives tom. The key is also the part of the address before the @.
 */
const other = (name?: string) => (name === people.tom ? 'mara' : 'tom')

/**
 * Changing the hash doesn't load the document again, so the app meets the link with the former
 * session still in place.
 */
const follow = (page: Page, link: string) => page.evaluate((hash) => void (location.hash = hash), link)

/** Whoever is signed in is asked before somebody else's code is taken. */
async function agreeToSignOut(page: Page, name?: string) {
  // With nobody signed in the question isn't expected, and waiting for its button would hang.
  if (name) await page.getByRole('alertdialog').getByRole('button', { name: 'Sign out' }).click()
}

async function submit(page: Page, field: string, value: string) {
  const input = page.getByRole('dialog').locator(`input${field}`)
  await input.fill(value)
  await input.press('Enter')
}

async function setPassword(page: Page) {
  await submit(page, '[autocomplete=new-password]', PASSWORD)
  await page.waitForURL(/dashboard/)
  // The dialog has to be gone before the next way begins, because `submit` looks for its field in
  // whatever dialog is there.
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
}

/**
 * The newest entry of the outbox counts, so this must come after the request that sends the code
 * has been answered.
 */
const lastCode = async () => ((await app.ask('/test/outbox')).data as { code: string }[]).at(-1)!.code
/**
 * Counts up so that each invitation gets a user name of its own, even when that way is taken
 * repeatedly.
 */
let guests = 0

/** Ways to be somebody else, or nobody. Each gets the name that is on screen and gives the next one. */
const ways: Record<string, (page: Page, name?: string) => Promise<string | undefined>> = {
  async 'signs out'(page, name) {
    if (name) await app.signOut(page)
    return undefined
  },
  async 'signs in'(page, name) {
    if (name) await app.signOut(page)
    await app.signIn(page, other(name))
    return people[other(name)]
  },
  async 'follows the link to a new password'(page, name) {
    const body = { username: `${other(name)}@demo.example` }
    await app.ask('/service/user/v1/newpassword', { method: 'POST', body })
    await follow(page, `/external/forgotpassword?code=${await lastCode()}`)
    await agreeToSignOut(page, name)
    await setPassword(page)
    return people[other(name)]
  },
  async 'follows an invitation'(page, name) {
    const lastname = `Guest${++guests}`
    const body = { firstname: 'Ada', lastname, username: `${lastname}@demo.example`, language: 'en', custom2: '2' }
    const mara = { username: 'mara@demo.example', password: PASSWORD }
    // The invitation is made with a token fetched just for it, whoever is signed in on the page.
    const { token } = await app.ask('/service/authentication/v1/login', { method: 'POST', body: mara })
    const invited = { method: 'POST', body, token: token! }
    const { code } = (await app.ask('/service/registration/v1/appinvitation', invited)).data
    await follow(page, `/external/invitation?code=${code}`)
    await agreeToSignOut(page, name)
    await page.getByRole('button', { name: 'Next', exact: true }).click()
    await setPassword(page)
    return `${lastname}, Ada`
  },
  async 'takes a code in the settings, where the request had failed'(page, name) {
    // Without a session there are no settings to open, and nobody stays nobody.
    if (!name) return undefined
    // Has to be in place before the settings ask for a code. The dialog then has a field for a
    // user name, into which somebody else's goes.
    await app.cause('fail', { match: 'POST /service/user/v1/newpassword', status: 404 })
    await page.locator('[id^=header-my-space-button]:visible').click()
    await page.locator('#sidemenu-right-account-settings').click()
    await page.locator('#mysettings-forgot-password').click()
    await page.getByRole('button', { name: 'Get me a new password' }).waitFor()
    await page.getByRole('button', { name: 'Login' }).waitFor({ state: 'detached' }) // that would be somebody else's
    await submit(page, '[name=username]', `${other(name)}@demo.example`)
    await page.locator('input[name=code]').waitFor()
    await submit(page, '[name=code]', await lastCode())
    await setPassword(page)
    return people[other(name)]
  },
  async 'uses a company account'(page, name) {
    if (name) await app.signOut(page)
    await app.signInAtCompany(page)
    return 'Fontaine, Iris'
  },
}

/** Each way once; with EVERY_ORDER each after each. */
function order() {
  const names = Object.keys(ways)
  // The page starts with nobody signed in, so the short run leaves out signing out. It goes
  // Keller, Lindt, Guest1, Keller, Fontaine. The long run takes the 36 ordered pairs of the six
  // ways one after the other, 72 steps in all.
  return process.env.EVERY_ORDER ? names.flatMap((first) => names.flatMap((second) => [first, second])) : names.slice(1)
}

test('the name on screen and the token are always of the same person', { timeout: 600_000 }, async () => {
  // The ways find their buttons by English names, whoever is signed in at the time.
  for (const user of app.tenant().users.values()) user.language = 'en'
  const page = await app.open('', { locale: 'en' })
  let senders: string[] = []
  page.on('request', (request) => {
    const token = request.headers()['x-auth-token']
    if (token) senders.push(claimsIn(token).id)
  })
  let name: string | undefined
  for (const way of order()) {
    const before = name
    name = await ways[way]!(page, name)
    if (process.env.EVERY_ORDER) console.log(`${before} ${way}: ${name}`)
    // Emptied after the change, so that requests the former person sent before it don't count.
    senders = []
    if (name) await app.seeUser(page, name)
    else await page.waitForFunction(() => document.body.classList.contains('not-signed-in'))
    await page.evaluate(() => window.dispatchEvent(new Event('online'))) // loads anew
    await expect.poll(() => senders.length > 0).toBe(Boolean(name))
    const names = senders.map((id) => app.tenant().users.get(id)!).map((user) => `${user.lastname}, ${user.firstname}`)
    // Several requests of one person shrink to one name. A single token of somebody else would add
    // a second name, and with nobody signed in the list must stay empty.
    expect([...new Set(names)]).toEqual(name ? [name] : [])
  }
})

test.each([
  ['the menu of a message', '.zv-message__options', '.zv-sheet'],
  ['a picture', '.zv-message >> role=button[name=/^Image: /]', '.pswp'],
])('%s goes with the session that ends', async (_, opener, shown) => {
  const page = await app.openGroup()
  await page.locator(opener).last().dispatchEvent('click') // also where it only shows under the mouse
  await page.locator(shown).waitFor()
  // The page isn't told that its token has expired. It finds out by the request that the event
  // below sets off.
  await app.cause('token', { userId: 'u4', action: 'expire' })
  await page.evaluate(() => window.dispatchEvent(new Event('online'))) // asks the server for news
  await page.waitForURL(START)
  await expect.poll(() => page.locator(shown).count()).toBe(0)
})
