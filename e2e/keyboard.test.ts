// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { useApp } from './support'

const app = useApp()

/** The name of what has the keyboard; nothing when its ring can't be seen. */
const focused = (page: Page) =>
  page.evaluate(() => {
    const element = document.activeElement!
    const { outlineStyle, outlineWidth } = getComputedStyle(element)
    const isSeen = (outlineStyle !== 'none' && parseFloat(outlineWidth) > 0) || element.matches('[contenteditable]')
    return isSeen ? (element.ariaLabel ?? element.textContent.trim()) : ''
  })

async function reach(page: Page, key: string, name: RegExp, most: number) {
  for (let step = 0; step < most; step++) {
    await page.keyboard.press(key)
    if (name.test(await focused(page))) return
  }
  throw new Error(`${name} can't be seen after ${most} × ${key}`)
}

test('a chat by keyboard alone: write, send, look at a photo, open the menu of a message, and go on writing', async () => {
  const page = await app.openHome()
  await reach(page, 'Tab', /^Groups/, 10)
  await page.keyboard.press('Enter')
  await reach(page, 'Tab', /^Project Harbour/, 20)
  await page.keyboard.press('Enter')
  await expect.poll(() => focused(page)).toBe('Send a message')
  await page.locator('.connected').waitFor({ state: 'attached' })
  await page.keyboard.type('From the keys')
  await page.keyboard.press('Enter')
  await page.locator('.zv-message').last().getByText('From the keys').waitFor()

  await reach(page, 'Shift+Tab', /^Project Harbour$/, 4)
  const hasPhoto = () => page.evaluate(() => Boolean(document.activeElement!.querySelector('.tile__picture')))
  await expect
    .poll(async () => {
      await page.keyboard.press('ArrowUp')
      return hasPhoto()
    })
    .toBe(true)
  await reach(page, 'Tab', /^Image: .+/, 3)
  await page.keyboard.press('Enter')
  await page.locator('.pswp--open').waitFor()
  await page.keyboard.press('Escape')
  await page.locator('.pswp').waitFor({ state: 'detached' })
  await expect.poll(() => focused(page)).toMatch(/^Image: /)

  await reach(page, 'Tab', /^Menu: /, 4)
  await page.keyboard.press('Enter')
  await expect.poll(() => focused(page)).toBe('Quote')
  await page.keyboard.press('Escape')
  await expect.poll(() => focused(page)).toMatch(/^Menu: /)
  await reach(page, 'Tab', /^Send a message$/, 4)
})

test('a dialog takes the keyboard although a tooltip is on its way; a menu whose button has gone closes with Escape', async () => {
  const page = await app.openHome()
  await page.locator('#header-my-space-button').hover()
  await page.locator('#header-my-space-button').click()
  await expect.poll(() => page.getByRole('dialog').evaluate((box) => box.contains(document.activeElement))).toBe(true)
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })

  await page.getByRole('button', { name: 'Notifications', exact: true }).click()
  const readAll = page.getByRole('button', { name: 'Mark all as read' })
  await readAll.click()
  await readAll.waitFor({ state: 'detached' })
  await page.keyboard.press('Escape')
  await expect.poll(() => page.locator('#home-sidemenu-right').getAttribute('inert')).not.toBeNull()
})
