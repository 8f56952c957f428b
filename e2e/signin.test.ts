// @vitest-environment node
import type { Page } from 'playwright-core'
import { describe, expect, test } from 'vitest'
import { PASSWORD, PHONE, rendered, useApp } from './support'

const app = useApp()
const multi = useApp(process.env.MULTI_FOLDER ?? 'dist-test/multi')

/**
 * Without "exact" a name also matches as a part of longer ones and in any case: "Sign in" would
 * find "Please sign in again" as well.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
const address = (page: Page) => page.getByLabel('Email or phone number')
/**
 * Exact, because "Password" alone would also match a label like "Choose your new password".
 */
const password = (page: Page) => page.getByLabel('Password', { exact: true })

/**
 * Goes through both steps, the choice of the own password and then the sign-in, and hands back the
 * page with the dialog's fields ready to be filled. The options go to the opening of the page
 * unchanged.
 */
async function openSignIn(options?: Parameters<typeof app.open>[1]) {
  const page = await app.open('#/switch', options)
  await press(page, 'Use your own password')
  await press(page, 'Sign in')
  return page
}

// Two spellings of one mail address, with capitals and stray blanks, and four of one phone number.
// 0049 stands for +49, the (0) after +49 is dropped, and the last row has no country code at all:
// its 0171 has to become +49 171. Each row starts a page in its own language.
test.each([
  ['TOM@demo.example', 'en'],
  ['tom @demo. example ', 'en'],
  ['+49 171 3920001', 'en-US'],
  ['+49 (0)171/39 200 01', 'en-US'],
  ['0049 171 3920001', 'en-GB'],
  ['(0171) 392-0001', 'de-DE'],
])('%s signs in with the keyboard alone', async (name, locale) => {
  const page = await app.open('#/switch', { locale })
  // Gives the name of the focused element or, where it has none, its tag in capitals: "username"
  // for the input, "BUTTON" for a button without a name.
  const focused = () =>
    page.evaluate(() => document.activeElement?.getAttribute('name') ?? document.activeElement?.tagName)
  await page.getByText(/^(or|oder)$/).waitFor() // between the organisation's own two ways
  for (const key of ['Tab', 'Tab', 'Enter']) await page.keyboard.press(key) // to the own password
  // The focus moves only when the next step has been drawn. Pressing Enter before that would hit
  // the wrong element or none, so each step waits for the focus first.
  await expect.poll(focused).toBe('BUTTON')
  await page.keyboard.press('Enter')
  await expect.poll(focused).toBe('username')
  await page.keyboard.type(name)
  await page.keyboard.press('Tab')
  await page.keyboard.type(PASSWORD)
  await page.keyboard.press('Enter')
  await page.waitForURL(/dashboard/)
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
})

test('a phone’s keyboard goes on with its word after a pause, also behind a blank that it has put there', async () => {
  const page = await openSignIn(PHONE)
  // From here on the page's timers run only when the test moves the clock, so a pause of two
  // seconds takes no real time.
  await page.clock.install()
  await address(page).pressSequentially('tom@demo. ')
  // Playwright's keyboard can't leave a word unfinished as a phone's does. The DevTools protocol
  // can, and it exists only in Chromium.
  const keyboard = await page.context().newCDPSession(page)
  // The second text replaces the first as long as the composition lasts. If the app rewrote the
  // value during the pause, it could break the composition off and leave something like
  // "exaexample" behind.
  for (const text of ['exa', 'example']) {
    await keyboard.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
    await page.clock.runFor(2000)
  }
  // Leaving the field ends the composition. Only now must the blank after "demo." be gone.
  await password(page).tap()
  await expect.poll(() => address(page).inputValue()).toBe('tom@demo.example')
})

const keptPictures = (page: Page) =>
  page.evaluate(async () => {
    // Lists the addresses in all caches of the origin. A picture that lies in two caches is listed
    // twice, which the count of copies in the next test relies on.
    const stores = await Promise.all((await caches.keys()).map((name) => caches.open(name)))
    return (await Promise.all(stores.map((store) => store.keys()))).flat().map(({ url }) => url)
  })

test('a picture in a text that is looked at each week is never loaded again', async () => {
  const page = await app.openLink('/content/c1')
  const isInText = (url: string) => url.endsWith('gallery/cd5')
  const copies = async () => (await keptPictures(page)).filter(isInText).length
  await expect.poll(copies).toBe(1)
  const asked: string[] = []
  // Listens only after the first load, which had to fetch the picture, so that any later request
  // for it counts as a failure.
  page.on('request', (request) => asked.push(request.url()))
  for (const days of [7, 14, 21]) {
    // Date.now() is that of the test, not of the page, so the days don't add up: the page lives 7,
    // 14 and then 21 days from today.
    await page.clock.setFixedTime(Date.now() + days * 24 * 60 * 60_000)
    await page.reload()
    await page.locator('.zv-user-text img[src^=data]').first().waitFor()
    // Two after every round: if old copies stayed, the second round would already find three.
    await expect.poll(copies).toBe(2) // this week's and the last one's
  }
  expect(asked.filter(isInText)).toEqual([])
})

test('a browser keeps the pictures and the address for whoever comes back, and nothing of who signs out', async () => {
  const page = await app.open()
  await app.signIn(page)
  const groups = page.locator('[data-ready=home] li img')
  await groups.first().waitFor()
  const kept = () => keptPictures(page)
  // A new hash keeps the document running, and "void" keeps the assigned text from being sent back
  // as the result.
  await page.evaluate(() => void (location.hash = '#/content/c1'))
  await expect.poll(kept).toContainEqual(expect.stringMatching(/gallery\/cd5$/)) // it stands in a text
  await page.goBack()
  // Taken after the visit to the text, so that the list holds its picture too. After the reload
  // none of these addresses may be requested.
  const before = await kept()
  const asked: string[] = []
  page.on('request', (request) => asked.push(request.url()))
  await page.reload()
  await groups.first().waitFor()
  expect(asked.filter((url) => before.includes(url))).toEqual([])

  const openDialog = async () => {
    await app.showWaysIn(page)
    await press(page, 'Use your own password')
    await page.locator('.choices').getByRole('button', { name: 'Sign in' }).click()
  }
  // The session ends here by a refusal, not by a sign-out. That is the case in which the address
  // must be kept for whoever comes back.
  await app.cause('fail', { status: 401, times: 1, match: 'GET /service/user/v1/u4' })
  await page.reload()
  await page.getByRole('alertdialog', { name: 'Please sign in again' }).getByRole('button').click()
  await page.evaluate(() => void (location.hash = '/c?code=USED99')) // the old invitation, tried again
  await page.getByRole('alertdialog', { name: 'already completed' }).getByRole('button', { name: 'Close' }).click()
  await openDialog()
  await expect.poll(() => address(page).inputValue()).toBe('tom@demo.example')
  await expect.poll(() => password(page).evaluate((field) => field === document.activeElement)).toBe(true)
  await password(page).fill(PASSWORD)
  await password(page).press('Enter')
  await page.waitForURL(/dashboard/)

  // Earlier versions have let the browser keep answers as it does this one.
  const ofBrowser = (cache: RequestCache) =>
    page.evaluate(async (mode) => {
      const url = '/service/image/v1/channel/c1/article/c1a20/public?last_modified=7&X-TENANT-KEY=tellimora'
      return fetch(url, { cache: mode, mode: 'same-origin' }).then(
        ({ ok }) => ok,
        () => false,
      )
    }, cache)
  // The order matters: the first call may use the network and so fills the cache, the second
  // proves that the answer is stored. Without that, the false after the sign-out would prove
  // nothing.
  expect([await ofBrowser('default'), await ofBrowser('only-if-cached')]).toEqual([true, true])

  await app.signOut(page)
  await expect.poll(kept).toEqual([])
  await expect.poll(() => ofBrowser('only-if-cached')).toBe(false)
  await openDialog()
  // An empty field is also what a dialog shows before it is filled in, so the value is read only
  // after the page has been drawn.
  await rendered(page)
  expect(await address(page).inputValue()).toBe('')
})

test('the dialog covers the way in until the home screen is there', async () => {
  const page = await openSignIn()
  let arrive = () => {}
  // The executor runs at once, so "arrive" is the real resolver before the route can be asked. The
  // empty function only gives the variable a value until then.
  const arrives = new Promise<void>((resolve) => (arrive = resolve))
  await page.route(/\/home-.{8}\.js$/, (route) => arrives.then(() => route.continue()))
  await address(page).fill('tom@demo.example')
  await password(page).fill(PASSWORD)
  await password(page).press('Enter')
  // The stored token shows that the sign-in has succeeded while the code of the home screen is
  // still held back. In just this gap the dialog must stay.
  await page.waitForFunction(() => localStorage.getItem('zv.auth_token'))
  await rendered(page)
  expect(await page.getByRole('dialog').isVisible()).toBe(true)
  arrive()
  await page.waitForURL(/dashboard/)
  await page.getByRole('dialog').waitFor({ state: 'detached' })
})

test('somebody in 5,000 groups, 5,000 channels and 5,000 calendars signs in, chats and gets news', async () => {
  const ids = Array.from({ length: 5000 }, (_, n) => `many${n}`)
  // Three codes for 5,000 ids each make 15,000 entries, from "M#many0" to "CAR#many4999". The one
  // for c1 is added because the post further down goes to that channel.
  const permissions = [...['M', 'CV', 'CAR'].flatMap((code) => ids.map((id) => `${code}#${id}`)), 'CV#c1']
  await app.cause('token', { userId: 'u4', action: 'refresh', permissions })
  const page = await app.open()
  await app.signIn(page)
  const entry = (name: string) => page.locator('[data-ready=home] li', { hasText: name }).first()
  await entry('Project Harbour').click()
  // The message is written only once the connection stands, as the answer of the other user has to
  // come in over it without a reload.
  await page.locator('.connected').waitFor({ state: 'attached' })
  await page.getByRole('textbox', { name: 'Send a message' }).click()
  await page.keyboard.type('Is anybody there?')
  await page.keyboard.press('Enter')
  const message = (text: string) => page.locator('.zv-message', { hasText: text })
  await message('Is anybody there?').waitFor()
  await app.cause('act', { action: 'message', userId: 'u1', groupId: 'g1', content: '<p>I am!</p>' })
  await message('I am!').waitFor()

  await press(page, 'Start')
  const news = () => entry('News').locator('.q-badge').textContent()
  // Read before the post goes out, or the new entry could already be counted and the expected sum
  // would be one too high.
  const before = Number(await news())
  await app.cause('act', { action: 'post', userId: 'u3', channelId: 'c1', heading: 'Fire drill', content: 'At ten.' })
  // Tells the page that the connection is back, though it was never gone, and the count is then
  // expected to rise by exactly one.
  await page.evaluate(() => window.dispatchEvent(new Event('online')))
  await expect.poll(news).toBe(String(before + 1))
})

test('each failure has its own message beside the input, and goes when the input changes', async () => {
  const page = await openSignIn()
  const shown = () => page.locator('.q-field__messages').allInnerTexts()
  // Sends one sign-in and waits until a message beside the fields contains the expected words.
  // Emptying the password at the end changes the input before the next attempt.
  const attempt = async (name: string, secret: string, message: string) => {
    await address(page).fill(name)
    await password(page).fill(secret)
    await password(page).press('Enter')
    await expect.poll(shown).toContainEqual(expect.stringContaining(message))
    await password(page).fill('')
  }
  await attempt('+49 30 901820', PASSWORD, 'not a valid email address or mobile number')
  await attempt('tom@demo.example', 'short', 'at least 8 characters')
  await attempt('tom@demo.example', 'wrong-password', 'or password is wrong')
  // Four wrong passwords get the usual answer, and the fifth, on the next line, the request to
  // wait. They go to an account of their own, since tom has to get in at the end.
  for (let n = 1; n < 5; n++) await attempt('otto@demo.example', `wrong-password ${n}`, 'or password is wrong')
  await attempt('otto@demo.example', 'wrong-password 5', 'Please try again in a minute')
  await attempt('lars@demo.example', PASSWORD, 'try again in 15 minutes')
  await page.context().setOffline(true)
  await attempt('tom@demo.example', PASSWORD, 'Offline!')
  await page.getByText('There is no internet connection.').waitFor()
  await page.context().setOffline(false)
  await page.getByRole('alertdialog').getByRole('button').click()

  // The blank at the end isn't part of the password, and the sign-in must succeed in spite of it.
  await password(page).fill(`${PASSWORD} `) // as two clicks on a word copy it
  await password(page).press('Enter')
  await page.waitForURL(/dashboard/)
})

// The parameter hides the helper of the same name within this test. It names the Playwright method
// that is called on the button.
test.each(['click', 'tap'] as const)('a button below a wrong address takes the first %s', async (press) => {
  const page = await openSignIn({ hasTouch: true, isMobile: press === 'tap', viewport: { width: 360, height: 640 } })
  await address(page).fill('tom')
  // Pressing the button takes the focus from the address, which is wrong. If a message then pushed
  // the button away before the release, the click would be lost.
  await page.getByRole('button', { name: 'Forgot password?' })[press]()
  await page.getByRole('dialog', { name: 'New password' }).waitFor()
})

describe('a forgotten password', () => {
  test('a refused request never says that a message was sent', async () => {
    const page = await openSignIn()
    await address(page).fill('nobody@demo.example')
    await press(page, 'Forgot password?')
    const dialog = page.getByRole('dialog', { name: 'New password' })
    await expect.poll(() => dialog.getByLabel('Email or phone number').inputValue()).toBe('nobody@demo.example')
    await press(page, 'Get me a new password')
    await page.getByText('no active account with this email address').waitFor()
    // Counted only after the refusal is on the screen. Earlier, a count of zero would say nothing.
    expect(await page.getByText('Check your email').count()).toBe(0)
    await dialog.getByRole('button', { name: 'Sign in' }).click()
    await expect.poll(() => address(page).inputValue()).toBe('nobody@demo.example')
  })

  test('the code of the message leads to a new password and into the app', async () => {
    const page = await openSignIn()
    await address(page).fill('jonas@demo.example')
    await press(page, 'Forgot password?')
    await press(page, 'Get me a new password')
    await page.getByText('We sent a code to jonas@demo.example').waitFor()
    const code = page.getByRole('textbox', { name: 'Code' })
    await code.fill('XXXXXX')
    await press(page, 'Next')
    await page.getByText('Wrong code!').waitFor()
    await page.getByRole('alertdialog').getByRole('button').click()

    // The code is read from the test server's outbox by its recipient. If no message was sent to
    // this address, the test stops here.
    const outbox = (await app.ask('/test/outbox')).data as { to: string; code: string }[]
    await code.fill(outbox.find(({ to }) => to === 'jonas@demo.example')!.code)
    await code.press('Enter')
    const newPassword = page.getByLabel('Choose your new password')
    await newPassword.waitFor()
    // Password managers renew what they have stored for this address.
    expect(await page.locator('form:has([autocomplete=new-password]) [autocomplete=username]').inputValue()).toBe(
      'jonas@demo.example',
    )
    for (const [secret, message] of [
      ['password1', 'easy to guess'],
      ['onlyletters', 'This password is too weak'],
    ]) {
      await newPassword.fill(secret!)
      await newPassword.press('Enter')
      await page.getByText(message!).waitFor()
    }
    // Still too weak, so the message must outlast both the change and the loss of focus. Drawing
    // is awaited first, as the message of the attempt before would otherwise satisfy the check.
    await newPassword.fill('Next-')
    await newPassword.blur()
    await rendered(page)
    expect(await page.getByText('This password is too weak').isVisible()).toBe(true)
    // Has to be set up before the password is sent. The answer to the confirmation gets lost, and
    // the user must reach the dashboard all the same.
    await app.cause('lose', { match: 'changepassword/confirmation' }) // nobody notices
    await newPassword.fill('Brand-new-1')
    await newPassword.press('Enter')
    await page.waitForURL(/dashboard/)
    await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
  })

  test('the link of the message ends the session of whoever is signed in, and works once', async () => {
    const page = await app.openHome({ as: 'lea' })
    // Asked of the server directly, past the page, because there somebody else is still signed in.
    await app.ask('/service/user/v1/newpassword', { method: 'POST', body: { username: 'tom@demo.example' } })
    const outbox = (await app.ask('/test/outbox')).data as { code: string }[]
    await page.goto(`${app.origin}/#/external/forgotpassword?code=${outbox.at(-1)!.code}`)
    await page.getByRole('alertdialog').getByRole('button', { name: 'Abmelden' }).click()
    const newPassword = page.getByLabel('Choose your new password') // in the language of the browser, not of Lea
    await newPassword.fill('Brand-new-1')
    await newPassword.press('Enter')
    await page.waitForURL(/dashboard/)
    await app.seeUser(page, 'Keller, Tom')
    await page.evaluate(() => void (location.hash = '/external/document-dispatch-inbox'))
    await page.waitForURL(/my-documents/)
    // The step back must end at the dashboard and not at the used link, so the form for the new
    // password must not show up again.
    await page.goBack()
    await page.waitForURL(/dashboard/)
    await expect.poll(() => newPassword.count()).toBe(0)
  })
})

test('cancelling at the company leads back to the start, with nothing to close', async () => {
  const page = await app.open()
  await app.showWaysIn(page)
  await press(page, 'Use your company account')
  await page.getByRole('link', { name: 'Cancel' }).click()
  await app.showWaysIn(page)
  // Playwright clicks only what isn't covered, so this also proves that no popup has been left
  // over the button.
  await page.getByRole('button', { name: 'Use your company account' }).click() // would lie under a popup
  await page.getByRole('link', { name: 'Cancel' }).waitFor()
})

test('where only company accounts count, links of mails lead there as well, and nobody is offered a password', async () => {
  // Changed before the app opens, so that the very first record it gets already rules out the own
  // password.
  app.tenant().properties.appLoginEnabled = false
  // Holds back the organisation's record until the app has asked for it. The link is thus opened
  // while the app can't know yet which ways in there are.
  const organisation = await app.hold('GET /service/tenant/v1/config/app/search')
  const page = await app.open('#/external/register?code=ABC123') // the first that an invited person sees of the app
  await organisation.asked()
  await organisation.release()
  await page.getByRole('button', { name: /^Eva Novak/ }).waitFor()
  await page.goto(`${app.origin}/#/switch`)
  await page.getByRole('button', { name: 'Use your company account' }).waitFor()
  expect(await page.getByRole('button', { name: 'Use your own password' }).count()).toBe(0)
  for (const link of ['forgotpassword', 'register']) {
    // From one fragment to another the document would stay. The blank page in between makes each
    // link start the app afresh, as a click in a mail does.
    await page.goto('about:blank')
    await page.goto(`${app.origin}/#/external/${link}?code=ABC123`)
    await page.getByRole('button', { name: /^Tom Keller/ }).waitFor()
  }
  await page.getByLabel('Password').fill(PASSWORD)
  await press(page, 'Tom Keller tom@demo.example')
  await page.waitForURL(/dashboard/)
  await page.locator('[id^=header-my-space-button]:visible').click()
  await page.locator('#sidemenu-right-account-settings').click()
  await page.locator('#mysettings-clear-local-data').waitFor()
  // The entry above belongs to the same settings, so once it is there, the missing one isn't just
  // late.
  expect(await page.locator('#mysettings-forgot-password').count()).toBe(0)
})

test('a company account: once in, and after the sign-out neither "back" nor the old address nor a reload lead in again', async () => {
  const page = await app.open()
  // Waits from before the sign-in, as the redirect passes by while it runs. Its target is needed
  // later as the old address.
  const answered = page.waitForResponse((response) => response.status() === 302)
  // Two delays of a minute, so that neither the sign-in nor the reload has the user's own record
  // when the sign-out begins.
  await app.cause('delay', { match: 'GET /service/user/v1/u10', ms: 60_000, times: 2 })
  await app.signInAtCompany(page)
  const answer = (await answered).headers().location!
  expect(page.url()).not.toContain('access_token')
  await page.reload() // the way out is known without the own record
  // Created before the sign-out, or the load of the page could be over before anybody waits for
  // it.
  const returned = page.waitForEvent('load') // from the company's own page, where the session ends too
  await app.signOut(page)
  await returned
  // The three ways build on one another in the same tab, and after each the app must be signed out
  // and its address free of the token.
  for (const way of ['back', 'address', 'reload']) {
    if (way === 'back') await page.goBack()
    else if (way === 'reload') await page.reload()
    else {
      await page.goto('about:blank') // else the dialog of the way before would go a moment later
      await page.goto(answer)
      await press(page, 'Close') // it says that the sign-in has failed
    }
    await app.showWaysIn(page)
    await page.getByRole('button', { name: 'Use your company account' }).waitFor()
    await expect.poll(() => page.evaluate(() => document.body.classList.contains('not-signed-in'))).toBe(true)
    expect(page.url()).not.toContain('access_token')
  }
})

test('a visitor finds the own organisation; its legal documents come before the registration', async () => {
  const page = await multi.open()
  const name = page.getByLabel('What’s your organization ID?')
  await name.fill('hafenwrek')
  await name.press('Enter')
  await page.getByText('There is no organization with this ID').waitFor()
  await name.fill('hafenwerk')
  await name.press('Enter')
  await page.getByRole('heading', { name: 'Hafenwerk' }).waitFor()

  await press(page, 'Accept invitation')
  const question = page.getByRole('alertdialog')
  await question.getByRole('link', { name: 'terms of use' }).click()
  await page.getByText('Bitte behandeln Sie alles Interne vertraulich.').waitFor()
  await page.goBack()
  // The question was open before the link was followed. After the step back the text must be gone
  // and the question still be there to be cancelled.
  await page.getByText('Bitte behandeln Sie alles Interne vertraulich.').waitFor({ state: 'detached' })
  await question.getByRole('button', { name: 'Cancel' }).click()
  await question.waitFor({ state: 'detached' })
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)

  await page.getByRole('link', { name: 'privacy' }).click()
  await page.getByText('You can change your data').waitFor()
  expect(page.url()).toContain('tenantKey=hafenwerk')
  await press(page, 'Back')
  await press(page, 'Choose a different organization')
  // Unlike the misspelt ID above, this one gets as far as the sign-in, and only the attempt itself
  // is refused.
  await name.fill('elsewhere')
  await press(page, 'Next')
  await press(page, 'Sign in')
  await address(page).fill('tom@demo.example')
  await password(page).fill(PASSWORD)
  await password(page).press('Enter')
  await page.getByText("Tenant doesn't exist in this environment").waitFor()
})

test('a link leads whoever is signed out to the sign-in of its organisation, and on to its place', async () => {
  const page = await multi.open('#/my-events?tenantKey=hafenwerk')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Sign in' }).click()
  await page.getByRole('heading', { name: 'Hafenwerk' }).waitFor()
  // Looked for within the choices, as other elements on the page can have the same words in their
  // name.
  await page.locator('.choices').getByRole('button', { name: 'Sign in' }).click()
  await address(page).fill('tom@demo.example')
  await password(page).fill(PASSWORD)
  await password(page).press('Enter')
  // The place and the organisation of the link must both have outlasted the sign-in.
  await page.waitForURL(/my-events.*tenantKey=hafenwerk/)
})

test("an organisation's record that fails at the first start comes by itself; until then the app says what is missing", async () => {
  // The first two requests for the record fail and the third succeeds. Nothing here reloads the
  // page, so the app has to ask again by itself.
  await app.cause('fail', { match: 'config/app/search', status: 500, times: 2 })
  const page = await app.open('#/switch')
  const message = page.getByText('some ways to sign in appear as soon as they are loaded')
  await message.waitFor()
  // Checked while the message stands, which is the time in which the company account can't be
  // offered yet.
  expect(await page.getByRole('button', { name: 'Use your company account' }).count()).toBe(0)
  await page.getByRole('button', { name: 'Use your company account' }).waitFor()
  await message.waitFor({ state: 'detached' })
  await app.signIn(page)
  await page.locator('[data-ready=home] li').first().waitFor()
})
