// The benchmark's part for other screens than the chat, each with what belongs to a large organisation.
/** `press` is the text of what opens a dialog on the screen at `address`; `shown` what people came for. */
export const memberScreens = [
  { name: 'A channel with 2,000 posts', address: '/content/c1', shown: '.zv-post' },
  { name: 'The directory of 3,000 people', address: '/userdirectory', shown: '.zv-person' },
  {
    name: 'A poll among 500 events',
    address: '/group/events?groupId=g1',
    press: 'Review of the quay plans',
    shown: '.zv-event-show',
  },
  { name: 'A form', address: '/instance/t1/list', press: 'In process', shown: '.zv-question' },
]
export const adminScreens = [
  { name: "The console's start page", address: '/app-admin/dashboard', shown: '.zv-tile' },
  { name: "The console's list of 3,000 people", address: '/app-admin/user-administration', shown: '.user-row' },
]

const show = (page, address) => page.evaluate((hash) => void (location.hash = hash), address)

/**
 * How long a screen takes, from the click or the new address until it is drawn. The first time also loads it, and doesn't
 * count.
 */
export async function timesOfScreen(page, { address, press, shown }, runs) {
  const times = []
  for (let run = 0; run <= runs; run++) {
    await show(page, '/dashboard')
    await page.locator('[data-ready=home]').waitFor()
    if (press) {
      await show(page, address)
      await page.locator('main').getByText(press).first().waitFor()
    }
    await page.waitForTimeout(1000) // what the screens before have begun
    const time = await page.evaluate(
      async ([hash, text, selector]) => {
        const isSeen = () => [...document.querySelectorAll(selector)].some((element) => element.offsetHeight)
        const start = performance.now()
        if (text)
          [...document.querySelectorAll('main button')].find((button) => button.textContent.includes(text)).click()
        else location.hash = hash
        while (!isSeen()) await new Promise((drawn) => requestAnimationFrame(drawn))
        return performance.now() - start
      },
      [address, press, shown],
    )
    if (run) times.push(time)
    if (press) await page.keyboard.press('Escape')
  }
  return times
}
