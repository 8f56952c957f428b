// The benchmark's part for presses on an old phone: how long people wait for the first picture of the answer.
import { median, openHome, press } from './benchPhone.mjs'

const MENU = ['#header-burger-button']
const inMenu = (text) => ['#home-sidemenu-left button', text]
const HOME = '/dashboard'
const CHAT = '/group/messages?groupId=g1'

/** The screen, and what is pressed there by selectors and texts; the last press counts. A field gets a letter. */
const presses = {
  'a letter in the filter of the chats': [HOME, ['.recent input']],
  'the menu': [HOME, MENU],
  'the menu closes': [HOME, MENU, ['#home-sidemenu-left .side-menu__head button']],
  'the groups in the menu': [HOME, MENU, inMenu('Groups')],
  'My Space': [HOME, MENU, inMenu('My Space')],
  notifications: [HOME, ['#header-notification-center-button']],
  search: [HOME, ['#header-search']],
  'a new chat': [HOME, ['main button', 'Start chat']],
  'a dialog closes': [HOME, ['main button', 'Start chat'], ['.q-dialog header button']],
  'a chat': [HOME, ['main li button', 'Project Harbour']],
  'what can be attached': [CHAT, ['button[title="Attach files"]']],
  'the menu of a message': [CHAT, ['.zv-message button[aria-label^=Menu]']],
  'the choices for a new event': ['/group/events?groupId=g3', ['main button[aria-label="New event"]']],
  'the filters of the directory': ['/userdirectory', ['main button', 'Advanced']],
}
/** What stays open, and closes by this press. */
const waysBack = {
  'the groups in the menu': inMenu('Groups'),
  'the filters of the directory': ['main form button', 'Back'],
}
const SLOWEST = 10

/** Presses, and waits until the next picture is drawn. */
const timeOfPress = (page, [selector, text = '']) =>
  page.evaluate(
    async ([pressed, words]) => {
      const isSeen = (element) => element.checkVisibility({ visibilityProperty: true })
      const element = [...document.querySelectorAll(pressed)].find(
        (each) => each.textContent.includes(words) && isSeen(each),
      )
      element.focus()
      const start = performance.now()
      if (element.matches('input')) document.execCommand('insertText', false, 'e')
      else element.click()
      await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)))
      return performance.now() - start
    },
    [selector, text],
  )

/** The slowest presses with their times. The first time also loads what they lead to, and doesn't count. */
export async function benchPresses(browser, address, person, runs) {
  const page = await openHome(browser, address, person)
  await page.waitForTimeout(5000) // the start is over
  const times = []
  for (const [name, [screen, ...pressed]] of Object.entries(presses)) {
    const measured = []
    for (let run = 0; run <= runs; run++) {
      await page.evaluate((hash) => void (location.hash = hash), screen)
      await page.waitForTimeout(1000) // what it begins, too, and what the change of screen has closed
      const last = pressed.at(-1)
      for (const [at, before] of pressed.slice(0, -1).entries()) {
        await press(page, [before], pressed[at + 1])
        await page.waitForTimeout(1000) // it has moved into its place
      }
      await press(page, [], last)
      const time = await timeOfPress(page, last)
      if (run) measured.push(time)
      await page.waitForTimeout(500)
      if (waysBack[name]) await press(page, [waysBack[name]], last)
      await page.evaluate(() => void (location.hash = '/my-events')) // closes menus and dialogs
      await page.waitForTimeout(500)
    }
    times.push([name, median(measured)])
  }
  await page.context().close()
  return times.toSorted(([, one], [, other]) => other - one).slice(0, SLOWEST)
}
