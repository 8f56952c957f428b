// @vitest-environment node
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { quoteOf } from '@/group/Group'
import { messagesOf, writeMessage } from '../backend/chat/messages'
import { postSystemMessage } from '../backend/chat/systemMessages'
import { clearAllBadges, newsOf } from '../backend/notification/badges'
import { PHONE, rendered, seeStored, useApp } from './support'

const app = useApp()
const GROUP = 'Project Harbour'
const message = (page: Page, text: string) => page.locator('.zv-message', { hasText: text })
const scroller = (page: Page) => page.locator('.messages__box')
const fromBottom = (page: Page) => scroller(page).evaluate((box) => box.scrollHeight - box.clientHeight - box.scrollTop)
const say = (userId: string, content: string, groupId = 'g1') =>
  app.cause('act', { action: 'message', userId, groupId, content: `<p>${content}</p>` })
/** As many messages as a test needs, without the time that the app would take for them. */
const writeLines = (first: number, last: number) => {
  for (let n = first; n <= last; n++)
    writeMessage(app.tenant(), 'g1', { userId: 'u1', content: `Line ${n}.`, messageType: 'TEXT' })
}

async function openChat(as: string, options?: object) {
  const page = await app.openGroup('g1', { as, ...options })
  await page.locator('.zv-message').first().waitFor()
  return page
}

async function write(page: Page, text: string) {
  const field = page.getByRole('textbox', { name: /Send a message|Nachricht schreiben/ })
  await field.click()
  await page.keyboard.type(text)
  await page.keyboard.press('Enter')
}

test('two people talk, and each sees every message once', async () => {
  const [tom, mara] = await Promise.all([openChat('tom'), openChat('mara')])
  await write(tom, 'Is anybody there?')
  await message(mara, 'Is anybody there?').waitFor()
  await write(mara, 'I am!')
  await message(tom, 'I am!').waitFor()
  for (const page of [tom, mara]) {
    await expect.poll(() => fromBottom(page)).toBeLessThan(4)
    expect(await message(page, 'Is anybody there?').count()).toBe(1)
    expect(await message(page, 'I am!').count()).toBe(1)
  }
  expect(tom.workers()).toHaveLength(1) // keeps the line of a hidden tab, if the page's policy lets it run

  await message(tom, 'Is anybody there?').hover()
  await message(tom, 'Is anybody there?').getByRole('button', { name: 'Menu' }).click()
  await tom.getByRole('button', { name: 'Delete message' }).click()
  await tom.getByRole('button', { name: 'Yes, delete' }).click()
  await message(tom, 'Is anybody there?').waitFor({ state: 'detached' })
})

test('a message that the server refuses goes out by itself, or with a tap, and into its own chat', async () => {
  const page = await openChat('tom')
  await app.cause('fail', { match: 'POST /service/message/v1/group/g1', status: 500, times: 1 })
  await write(page, 'Once more')
  const isSent = () => page.locator('.zv-message:not([id*=temp_id])', { hasText: 'Once more' }).waitFor()
  await isSent()

  await app.cause('fail', { match: 'POST /service/message/v1/group/g1', status: 500, times: 2 })
  await write(page, 'A hard one')
  await message(page, 'A hard one').getByText('Touch to retry').waitFor()
  await page.locator('#header-logo, .home-logo').first().click()
  await page.locator('[data-ready=home]').getByText(GROUP, { exact: true }).click()
  await message(page, 'A hard one').getByText('Touch to retry').click()
  await message(page, 'A hard one').getByText('Touch to retry').waitFor({ state: 'detached' })
  await page.reload()
  await message(page, 'A hard one').waitFor()
  expect(await message(page, 'A hard one').count()).toBe(1)
})

test('two tabs of a browser keep what was written in the other one', async () => {
  const first = await openChat('tom')
  const second = await first.context().newPage()
  await second.goto(`${app.origin}/#/group/messages?groupId=g6`)
  await second.locator('.composer [contenteditable=true]').waitFor()
  await app.cause('fail', { match: 'POST /service/message/v1/group/', status: 500, times: 4 })
  const failed = (page: Page, text: string) => message(page, text).getByText('Touch to retry')
  for (const [page, chat] of [
    [first, 'harbour'],
    [second, 'kitchen'],
  ] as const) {
    await write(page, `Unsent to the ${chat}`)
    await failed(page, `Unsent to the ${chat}`).waitFor()
    await page.locator('.composer [contenteditable=true]').click()
    await page.keyboard.type(`Draft for the ${chat}`)
    await page.waitForFunction((draft) => JSON.stringify(localStorage).includes(draft), `Draft for the ${chat}`)
  }
  await first.close()
  await second.reload()
  for (const [groupId, chat] of [
    ['g6', 'kitchen'],
    ['g1', 'harbour'],
  ]) {
    await second.goto(`${app.origin}/#/group/messages?groupId=${groupId}`)
    await failed(second, `Unsent to the ${chat}`).waitFor()
    await expect.poll(() => second.locator('.composer .ProseMirror').textContent()).toBe(`Draft for the ${chat}`)
  }
})

test('what somebody writes in two tabs arrives in that order, though the first message takes long', async () => {
  const first = await openChat('tom')
  const second = await first.context().newPage()
  await second.goto(first.url())
  await second.locator('.connected').waitFor({ state: 'attached' })
  const answer = await app.hold('POST /service/message/v1/group/g1')
  await write(first, 'Written first')
  await answer.asked()
  await write(first, 'Written second')
  await write(second, 'Written third')
  await message(second, 'Written third').waitFor()
  await answer.release()
  const written = () => messagesOf(app.tenant(), 'g1').flatMap(({ content }) => /Written \w+/.exec(content) ?? [])
  await expect.poll(written).toEqual(['Written first', 'Written second', 'Written third'])
})

test('the start page tells of a message that was not sent, in each tab and after a restart, until it is', async () => {
  const page = await openChat('tom')
  await app.cause('fail', { match: 'POST /service/message/v1/group/g1', status: 500, times: 2 })
  const home = await page.context().newPage()
  await home.goto(`${app.origin}/#/dashboard`)
  const row = home.locator('[data-ready=home] li', { hasText: GROUP })
  await row.waitFor()
  await write(page, 'The crane is damaged')
  await row.getByText('Message not sent').waitFor()
  await home.reload()
  await row.getByText('Message not sent').waitFor()
  await message(page, 'The crane is damaged').getByText('Touch to retry').click()
  await row.getByText('Message not sent').waitFor({ state: 'detached' })
})

test('whoever has one chat open, also behind other windows, hears within seconds that somebody writes in another', async () => {
  const page = await openChat('tom')
  await page.clock.install()
  await page.reload()
  await page.locator('.connected').waitFor({ state: 'attached' })
  const countInTitle = async () => Number(/^\((\d+)\)/.exec(await page.title())?.[1])
  await page.clock.runFor(25_000) // what loads at the start
  await expect.poll(countInTitle).toBeGreaterThan(0)
  const before = await countInTitle()
  await page.evaluate(() => void Object.defineProperty(document, 'hidden', { get: () => true }))
  await say('u1', 'Are you coming?', 'r1')
  for (let step = 0; step < 4; step++) await page.clock.runFor(5000)
  await expect.poll(countInTitle, { timeout: 5000 }).toBe(before + 1) // the next load comes after more than a minute
})

test('news leaves a press that was on its way to what it covers, and takes the next one', async () => {
  const page = await openChat('tom', PHONE)
  const isHit = page.evaluate(
    () =>
      new Promise((resolve) =>
        new MutationObserver(() => {
          const toast = document.querySelector('.zv-toast')
          const { x, y } = toast?.getBoundingClientRect() ?? {}
          if (toast) resolve(toast.contains(document.elementFromPoint(x! + 20, y! + 20)))
        }).observe(document.body, { childList: true, subtree: true }),
      ),
  )
  await say('u1', 'Are you coming?', 'r1')
  expect(await isHit).toBe(false)
  await page.locator('.zv-toast__text').tap()
  await page.waitForURL(/groupId=r1/)
})

test('older messages come without a jump, and new ones do not move a reader', async () => {
  const page = await openChat('tom')
  await expect.poll(() => fromBottom(page)).toBeLessThan(4)
  // Follows messages through many small steps up: they may only move as far as the wheel turns.
  const jumps = await scroller(page).evaluate(async (box) => {
    const jumped: number[] = []
    const top = (element: Element) => element.getBoundingClientRect().top
    /** Where the next picture of the page has an element: between two pictures it may stand anywhere. */
    const seen = (element: Element) =>
      new Promise<number>((done) => {
        const observer = new IntersectionObserver(([entry]) => {
          observer.disconnect()
          done(entry!.boundingClientRect.top)
        })
        observer.observe(element)
      })
    for (let step = 0; step < 200; step++) {
      if (!box.scrollTop && box.querySelectorAll('.zv-message').length > 50) break
      while (!box.scrollTop) await seen(box) // the older page is on its way
      const followed = [...box.querySelectorAll('.zv-message')].find((each) => top(each) >= top(box))!
      const before = await seen(followed)
      const by = Math.min(60, box.scrollTop)
      box.dispatchEvent(new WheelEvent('wheel'))
      box.scrollTop -= by
      jumped.push(Math.abs((await seen(followed)) - before - by))
    }
    return { worst: Math.max(...jumped), messages: box.querySelectorAll('.zv-message').length }
  })
  expect(jumps.worst).toBeLessThan(2)
  expect(jumps.messages).toBeGreaterThan(50)

  const place = () => message(page, 'Willkommen im Projekt Kai 4!').evaluate((each) => each.getBoundingClientRect().top)
  const [before, height] = [await place(), await scroller(page).evaluate((box) => box.scrollHeight)]
  await say('u2', 'Reads nobody this?')
  await expect.poll(() => scroller(page).evaluate((box) => box.scrollHeight)).toBeGreaterThan(height)
  expect(Math.abs((await place()) - before)).toBeLessThan(2)
  await page.getByRole('button', { name: 'Newest messages' }).click()
  await expect.poll(() => fromBottom(page)).toBeLessThan(4)
  await message(page, 'Reads nobody this?').waitFor()
})

test('deleted messages leave the screens of others, and what people read stays in its place', async () => {
  for (let n = 10; n < 70; n++) await say('u4', `Line ${n}`)
  clearAllBadges(app.tenant(), 'u4')
  const page = await openChat('tom')
  const line = (n: number) => message(page, `Line ${n}`)
  await line(69).waitFor()
  await line(40).evaluate((element) => {
    element.dispatchEvent(new WheelEvent('wheel', { bubbles: true }))
    element.scrollIntoView()
  })
  await rendered(page)
  const top = () => line(43).evaluate((element) => element.getBoundingClientRect().top)
  let before = await top()
  // Older messages are drawn above it, on a busy machine some moments later.
  await expect.poll(async () => before === (before = await top()), { interval: 500 }).toBe(true)
  const remove = (text: string) => {
    const { id } = messagesOf(app.tenant(), 'g1').find(({ content }) => content.includes(text))!
    const path = `message/v1/group/g1/user/u4/message/${id}`
    return app.cause('act', { action: 'call', userId: 'u4', method: 'DELETE', path })
  }
  for (const n of [30, 40, 41, 42, 69]) {
    await remove(`Line ${n}`)
    await line(n).waitFor({ state: 'detached' })
  }
  expect(Math.abs((await top()) - before)).toBeLessThan(2)
})

test('whoever waits at the very top keeps the place, though the day above it goes to an older message', async () => {
  for (let n = 1; n <= 60; n++) await say('u4', `<p>Line ${n}.</p><p>And two</p><p>more.</p>`)
  const reset = { method: 'PUT', path: 'badge/v1/user/reset', body: { userId: 'u4' } }
  await app.cause('act', { action: 'call', userId: 'u4', ...reset })
  const older = await app.hold('/old')
  const page = await app.openGroup()
  await message(page, 'Line 60.').waitFor()
  await expect.poll(() => fromBottom(page)).toBeLessThan(4)
  const watched = await scroller(page).evaluateHandle((box) => {
    box.dispatchEvent(new WheelEvent('wheel'))
    box.scrollTop = 0
    const first = box.querySelector('.zv-message')!
    return { first, bottom: first.getBoundingClientRect().bottom }
  })
  await older.asked()
  await rendered(page)
  await older.release()
  await page.waitForFunction(({ first }) => first.previousElementSibling, watched)
  await rendered(page)
  const moved = await watched.evaluate(({ first, bottom }) => first.getBoundingClientRect().bottom - bottom)
  expect(Math.abs(moved)).toBeLessThan(2)
})

test('a chat opens where its new messages begin, and they are not new any more, in any browser', async () => {
  const [page, other] = await Promise.all([app.openHome({ as: 'lea' }), app.openHome({ as: 'lea' })])
  const entry = (each: Page) => each.locator('[data-ready=home] li', { hasText: GROUP })
  await entry(page).waitFor()
  const reset = { method: 'PUT', path: 'badge/v1/user/reset', body: { userId: 'u3' } }
  await app.cause('act', { action: 'call', userId: 'u3', ...reset })
  for (let n = 1; n <= 40; n++) await say('u1', `News number ${n}.`)
  await page.reload()
  const count = (each: Page) => entry(each).locator('.q-badge')
  await expect.poll(async () => Number(await count(page).textContent())).toBeGreaterThanOrEqual(40)

  const resets = new Set<unknown>()
  page.on('request', (request) => /\/MESSAGE_NEW\b/.test(request.url()) && resets.add(request))
  page.on('requestfinished', (request) => resets.delete(request))
  await entry(page).click()
  await page.locator('#first-new-message').waitFor()
  await message(page, 'News number 1.').locator('#first-new-message').waitFor()
  await page.locator('.connected').waitFor({ state: 'attached' })
  await rendered(page)
  const isInSight = () =>
    scroller(page).evaluate((box) => {
      const [{ top }, { top: start, bottom: end }] = [box.querySelector('#first-new-message')!, box].map((each) =>
        each.getBoundingClientRect(),
      ) as [DOMRect, DOMRect]
      return top >= start && top < end
    })
  await expect.poll(isInSight).toBe(true)
  await page.getByRole('button', { name: 'Neueste Nachrichten' }).click()

  await expect.poll(() => page.title()).not.toContain('(')
  await expect.poll(() => resets.size).toBe(0)
  const seenBefore = page.waitForResponse(/group\/g1\/type\/MESSAGE_NEW/i) // what comes sooner is seen too
  await page.locator('.home-logo:visible').click()
  await entry(page).waitFor()
  await seenBefore
  await say('u1', 'Written meanwhile.')
  await page.locator('[data-ready=home] li', { hasText: 'Lauftreff' }).click() // what waits in the first chat stays new
  await message(page, 'sieben Kilometer').waitFor()
  await page.locator('.connected').waitFor({ state: 'attached' })
  await page.locator('.home-logo:visible').click()
  await expect.poll(() => count(page).textContent()).toBe('1')

  // Over a slow line the user leaves before the message has come, so nobody has seen it.
  const answer = await app.hold('GET /service/message/v1/group/g1/new')
  await entry(page).click()
  await answer.asked()
  await page.locator('.home-logo:visible').click()
  await entry(page).waitFor()
  await answer.release()
  const badgesAgain = page.waitForResponse(/service\/badge\/v1\/user/)
  await page.reload()
  await badgesAgain
  await expect.poll(() => count(page).textContent()).toBe('1')
  const seen = page.waitForResponse(/group\/g1\/type\/MESSAGE_NEW/i)
  await entry(page).click()
  await message(page, 'Written meanwhile.').locator('#first-new-message').waitFor()
  await expect.poll(() => page.title()).not.toContain('(')
  await seen

  for (const each of [page, other]) {
    await each.goto(`${app.origin}/#/dashboard`)
    const badges = each.waitForResponse(/service\/badge\/v1\/user/)
    await each.reload()
    await entry(each).waitFor()
    await badges
    await expect.poll(() => count(each).count()).toBe(0)
  }
})

async function readToEnd(page: Page) {
  await scroller(page).evaluate(async (box) => {
    while (box.scrollTop < box.scrollHeight - box.clientHeight - 3) {
      box.scrollTop += 200
      await new Promise((resolve) => requestAnimationFrame(resolve))
    }
  })
  await expect.poll(() => fromBottom(page)).toBeLessThan(4)
}

/** The number of the message below the line over the new ones, and how far that is from the top of the window. */
const firstNew = async (page: Page) =>
  Number(/ (\d+)\./.exec((await page.locator('.zv-message:has(#first-new-message)').textContent())!)![1])
const topOfLine = (page: Page) =>
  page.locator('#first-new-message').evaluate((line) => line.getBoundingClientRect().top)

test('a chat opens where its reader has stopped, until all of it was read', async () => {
  clearAllBadges(app.tenant(), 'u3')
  writeLines(1, 60)
  const page = await app.openHome({ as: 'lea', ...PHONE })
  const entry = page.locator('[data-ready=home] li', { hasText: GROUP })
  const line = page.locator('.zv-message:has(#first-new-message)')
  const leave = async () => {
    await page.goBack()
    await entry.waitFor()
    await expect.poll(() => entry.locator('.q-badge').count()).toBe(0)
  }
  const openAgain = async () => {
    await entry.click()
    await expect.poll(() => topOfLine(page)).toBeLessThan(200)
    return firstNew(page)
  }
  expect(await openAgain()).toBe(1)
  await leave()
  const second = await openAgain()
  expect([second > 3, second < 25]).toEqual([true, true])

  await write(page, 'On my way')
  await page.locator('.composer__send').click() // which leads to the end of the chat
  await message(page, 'On my way').waitFor()
  await page.getByRole('button', { name: 'Neue Nachrichten', exact: true }).click()
  await expect.poll(() => firstNew(page)).toBeGreaterThan(second)
  await expect.poll(() => topOfLine(page)).toBeGreaterThan(0)
  const third = await firstNew(page)
  await leave()
  await say('u1', 'Line 61.')
  await page.reload()
  await entry.click() // for what has come; a button leads to what was passed over
  await expect.poll(() => firstNew(page)).toBe(61)
  await expect.poll(() => fromBottom(page)).toBeLessThan(4)
  await page.getByRole('button', { name: 'Neue Nachrichten', exact: true }).click()
  await expect.poll(() => firstNew(page)).toBeLessThan(60)
  expect(await firstNew(page)).toBeGreaterThan(third)
  const hasLeft = page.waitForResponse(/badge.*MESSAGE_NEW/) // all that is there by then counts as read
  await page.getByRole('link', { name: 'Termine' }).click()
  await hasLeft
  await say('u1', 'Line 611.')
  await page.locator('.group__tab:has(.q-badge)', { hasText: 'Chat' }).click()
  await expect.poll(() => firstNew(page)).toBe(611)

  await write(page, 'Nearly there')
  await page.locator('.composer__send').click()
  await page.locator('.zv-message:not([id*=temp_id])', { hasText: 'Nearly there' }).waitFor()
  await leave()
  await say('u1', 'Line 62.')
  await entry.locator('.q-badge').waitFor()
  await entry.click() // for what has come, not for what was passed over
  await expect.poll(() => firstNew(page)).toBe(62)
  await expect.poll(() => fromBottom(page)).toBeLessThan(4)

  await readToEnd(page)
  await leave()
  await entry.click()
  await message(page, 'Line 61.').waitFor()
  await expect.poll(() => fromBottom(page)).toBeLessThan(4)
  expect(await line.count()).toBe(0)

  await leave()
  writeLines(63, 99)
  expect(await openAgain()).toBe(63)
  await write(page, 'Bye for today')
  await page.locator('.composer__send').click()
  await page.locator('.zv-message:not([id*=temp_id])', { hasText: 'Bye for today' }).waitFor()
  await page.goto('about:blank')
  await say('u1', 'Line 100.')
  await page.goBack() // whoever closes the app in the chat comes back there
  await expect.poll(() => firstNew(page)).toBe(100)
  await page.getByRole('button', { name: 'Neue Nachrichten', exact: true }).click()
  await expect.poll(() => firstNew(page)).toBeLessThan(99)
  await page.reload()
  await page.locator('.zv-message').first().waitFor()
  expect(await line.count()).toBe(1) // from the first moment: the end of the chat isn't shown before
})

test.each([PHONE, {}])(
  'who leaves something unread finds what has come since, however much that becomes',
  async (options) => {
    clearAllBadges(app.tenant(), 'u3')
    const page = await app.openHome({ as: 'lea', ...options })
    const entry = page.locator('[data-ready=home] li', { hasText: GROUP })
    const seen = () => page.waitForResponse(/group\/g1\/type\/MESSAGE_NEW/i)
    const leave = async () => {
      await page.locator('.connected').waitFor({ state: 'attached' }) // before, something could still be missing
      await Promise.all([seen(), page.goBack()])
    }
    writeLines(1, 60)
    await Promise.all([seen(), entry.click()])
    await message(page, 'Line 1.').locator('#first-new-message').hover()
    await page.goto('about:blank') // the app ends in the chat
    writeLines(61, 190)
    await page.goBack()
    await message(page, 'Line 61.').locator('#first-new-message').hover()
    await leave()
    let first = 191
    for (const count of [60, 5, 5, 400, 3]) {
      writeLines(first, first + count - 1)
      await entry.locator('.q-badge').waitFor()
      await entry.click()
      await message(page, `Line ${first}.`).locator('#first-new-message').hover() // in sight, and at rest
      await leave()
      first += count
    }
  },
)

test('a chat that opens with some of its new messages, while the others are on their way, stays at the first of all', async () => {
  clearAllBadges(app.tenant(), 'u3')
  const page = await openChat('lea', PHONE)
  await page.locator('.connected').waitFor({ state: 'attached' })
  await page.evaluate(() => window.dispatchEvent(new Event('blur')))
  for (let n = 1; n <= 5; n++) await say('u1', `Line ${n}.`)
  await message(page, 'Line 5.').waitFor({ state: 'attached' })
  await seeStored(page, 'cachedMessagesMap', 'Line 5.')
  await page.goto('about:blank')
  writeLines(6, 45)
  const answer = await app.hold('GET /service/message/v1/group/g1/new')
  await page.goBack()
  await answer.asked()
  await message(page, 'Line 1.').locator('#first-new-message').waitFor()
  await rendered(page)
  await answer.release()
  await message(page, 'Line 45.').waitFor({ state: 'attached' })
  await message(page, 'Line 1.').hover()
  expect(await firstNew(page)).toBe(1)
  await readToEnd(page)
  await expect.poll(() => page.getByRole('button', { name: 'Neue Nachrichten', exact: true }).count()).toBe(0)
})

test('what somebody reads while a slow line still looks for more counts as read', async () => {
  clearAllBadges(app.tenant(), 'u3')
  writeLines(1, 60)
  const page = await app.openHome({ as: 'lea', ...PHONE })
  const entry = page.locator('[data-ready=home] li', { hasText: GROUP })
  const first = await app.hold('GET /service/message/v1/group/g1/new')
  await entry.click()
  await first.asked()
  const more = await app.hold('GET /service/message/v1/group/g1/new')
  await first.release()
  await more.asked()
  await message(page, 'Line 1.').hover()
  await message(page, 'Line 25.').scrollIntoViewIfNeeded()
  await rendered(page)
  await more.release()
  await readToEnd(page)
  await page.goBack()
  await entry.click()
  await message(page, 'Line 60.').waitFor()
  await expect.poll(() => fromBottom(page)).toBeLessThan(4)
})

test.each([
  ['phone', PHONE],
  ['laptop', {}],
])(
  'a chat that was left halfway on the %s is read when its reader has answered on the PC',
  async (_device, options) => {
    clearAllBadges(app.tenant(), 'u3')
    writeLines(1, 60)
    const phone = await app.openHome({ as: 'lea', ...options })
    const entry = phone.locator('[data-ready=home] li', { hasText: GROUP })
    const open = async () => {
      await entry.click()
      await expect.poll(() => topOfLine(phone)).toBeLessThan(200)
      return firstNew(phone)
    }
    const leave = async () => {
      await phone.goBack()
      await entry.waitFor()
    }
    await open()
    await leave()
    const place = await open()
    await leave()

    const pc = await openChat('lea')
    await readToEnd(pc)
    await say('u1', 'Line 61.')
    await message(pc, 'Line 61.').waitFor()
    await entry.click()
    await expect.poll(() => firstNew(phone)).toBe(61)
    await phone.getByRole('button', { name: 'Neue Nachrichten', exact: true }).click() // a look on the PC tells nothing
    await expect.poll(() => firstNew(phone)).toBeLessThan(60)
    expect(await firstNew(phone)).toBeGreaterThanOrEqual(place)
    await leave()

    await write(pc, 'All is read')
    await message(pc, 'All is read').waitFor()
    await pc.goto('about:blank')
    for (const n of [62, 63]) await say('u1', `Line ${n}.`)
    await entry.click()
    await expect.poll(() => firstNew(phone)).toBe(62)
    await expect.poll(() => fromBottom(phone)).toBeLessThan(4)
  },
)

test('a chat that lies open halfway stays there after quick messages over a slow line, until its reader answers on the PC', async () => {
  clearAllBadges(app.tenant(), 'u3')
  writeLines(1, 60)
  const phone = await app.openHome({ as: 'lea', ...PHONE })
  let arrive = (work: () => void) => work()
  await phone.routeWebSocket(/.*/, (line) => {
    line.connectToServer().onMessage((frame) => arrive(() => line.send(frame)))
  })
  await phone.reload()
  const entry = phone.locator('[data-ready=home] li', { hasText: GROUP })
  const openAgain = async () => {
    await phone.goBack()
    await entry.click()
    await message(phone, 'Line 60.').waitFor({ state: 'attached' })
  }
  await entry.click()
  await expect.poll(() => topOfLine(phone)).toBeLessThan(200)
  await phone.locator('.connected').waitFor({ state: 'attached' })

  const late: (() => void)[] = []
  arrive = (work) => void late.push(work)
  for (const text of ['One', 'Two', 'Three']) {
    await write(phone, text)
    await phone.locator('.composer__send').click()
    await phone.locator('.zv-message:not([id*=temp_id])', { hasText: text }).waitFor()
  }
  await expect.poll(() => late.length).toBeGreaterThan(2)
  arrive = (work) => work()
  for (const work of late) work()
  await openAgain()
  await expect.poll(() => topOfLine(phone)).toBeLessThan(200)
  expect(await firstNew(phone)).toBeLessThan(30)

  const pc = await openChat('lea')
  await readToEnd(pc)
  await write(pc, 'All is read')
  await message(phone, 'All is read').waitFor({ state: 'attached' })
  await openAgain()
  await expect.poll(() => fromBottom(phone)).toBeLessThan(4)
})

test('whoever looks up an old message comes back to where they have stopped reading', async () => {
  const tell = (userId: string, what: string, count: number) => {
    for (let n = 1; n <= count; n++)
      writeMessage(app.tenant(), 'g1', { userId, content: `${what} ${n}.`, messageType: 'TEXT' })
  }
  tell('u4', 'Old', 200)
  clearAllBadges(app.tenant(), 'u4')
  tell('u1', 'Line', 60)
  const page = await app.openHome(PHONE)
  await page.getByRole('button', { name: 'Search', exact: true }).click()
  const search = page.getByRole('dialog', { name: 'Search the app' })
  await search.getByLabel('Search').fill('Lieferschein')
  await search.getByLabel('Search').press('Enter')
  await search.getByText('Blick auf den').click()
  await page.getByRole('button', { name: 'Jump to group' }).click()
  await message(page, 'Blick auf den').locator('visible=true').hover()
  await page.getByRole('button', { name: 'Newest messages' }).click()
  await expect.poll(() => topOfLine(page)).toBeGreaterThan(0)
  expect(await firstNew(page)).toBe(1)
})

test('what was read in one tab is new in no other, neither in its numbers nor in its chat', async () => {
  clearAllBadges(app.tenant(), 'u4')
  const behind = await openChat('tom')
  await behind.locator('.connected').waitFor({ state: 'attached' })
  const tell = (name: string) => behind.evaluate((event) => window.dispatchEvent(new Event(event)), name)
  await tell('blur')
  for (let n = 1; n <= 45; n++) await say('u1', `Told ${n}.`)
  await expect.poll(() => behind.title()).toContain('(45)')

  const page = await behind.context().newPage()
  await page.goto(behind.url())
  await message(page, 'Told 1.').locator('#first-new-message').waitFor()
  await page.locator('.connected').waitFor({ state: 'attached' })
  await expect.poll(() => topOfLine(page)).toBeGreaterThan(0)
  await readToEnd(page)
  await expect.poll(() => behind.title()).not.toContain('(')
  await page.close()

  await tell('focus')
  await expect.poll(() => behind.locator('#first-new-message').count()).toBe(0)
  await behind.reload()
  await message(behind, 'Told 45.').waitFor()
  await expect.poll(() => fromBottom(behind)).toBeLessThan(4)
  expect(await behind.locator('#first-new-message').count()).toBe(0)
})

test('after a long holiday a chat opens where its new messages begin, and goes on from there or to the newest', async () => {
  for (let n = 0; n < 900; n++)
    writeMessage(app.tenant(), 'g6', { userId: 'u1', content: `Holiday ${n}.`, messageType: 'TEXT' })
  const page = await app.openGroup('g6')
  await message(page, 'Holiday 0.').locator('#first-new-message').waitFor()
  await message(page, 'Holiday 0.').hover() // in sight, and at rest
  for (const n of [25, 80]) await message(page, `Holiday ${n}.`).scrollIntoViewIfNeeded()
  await write(page, 'Back again') // which leads to the end of the chat
  await message(page, 'Holiday 899.').waitFor()
  const looked = page.waitForResponse(/badge/)
  await page.evaluate(() => ['blur', 'focus'].forEach((name) => window.dispatchEvent(new Event(name))))
  await looked
  await say('u1', 'Nice to see you.', 'g6') // read where the reader has left the chat
  await message(page, 'Nice to see you.').waitFor()
  expect(await fromBottom(page)).toBeLessThan(4)
  await page.getByRole('button', { name: 'New messages', exact: true }).click()
  await expect.poll(() => firstNew(page)).toBeGreaterThan(20)
  expect(await firstNew(page)).toBeLessThan(100)
  const composer = page.locator('.composer .ProseMirror')
  await composer.click()
  await page.keyboard.type('Here I am')
  await page.getByRole('button', { name: 'Newest messages' }).click()
  await message(page, 'Nice to see you.').waitFor()
  await page.keyboard.type(' again.') // the cursor is where it was
  expect(await composer.textContent()).toBe('Here I am again.')
  await expect.poll(() => fromBottom(page)).toBeLessThan(4)
  await say('u1', 'Welcome back!', 'g6')
  await message(page, 'Welcome back!').waitFor()
})

test('whoever had no line for a while, or looked at another tab, finds where the missed messages begin', async () => {
  const page = await openChat('tom')
  await expect.poll(() => fromBottom(page)).toBeLessThan(4)
  await page.context().setOffline(true)
  await app.cause('socket', { action: 'drop' })
  for (let n = 1; n <= 40; n++) await say('u1', `Missed number ${n}.`)
  await page.context().setOffline(false)
  const line = message(page, 'Missed number 1.').locator('#first-new-message')
  await line.waitFor()
  await expect.poll(() => line.evaluate((each) => each.getBoundingClientRect().top)).toBeGreaterThan(0)

  await page.getByRole('button', { name: 'Newest messages' }).click()
  await expect.poll(() => fromBottom(page)).toBeLessThan(4)
  const seenBefore = page.waitForResponse(/group\/g1\/type\/MESSAGE_NEW/i) // what comes sooner is seen too
  await page.getByRole('link', { name: 'Members' }).click()
  await seenBefore
  for (let n = 1; n <= 40; n++) await say('u1', `Said meanwhile ${n}.`)
  await seeStored(page, 'cachedMessagesMap', 'Said meanwhile 40.')
  await page.getByRole('link', { name: 'Chat' }).click()
  const begin = message(page, 'Said meanwhile 1.').locator('#first-new-message')
  await expect.poll(() => begin.evaluate((each) => each.getBoundingClientRect().top)).toBeGreaterThan(0)
})

test('what comes while a dialog covers the chat is new until that closes', async () => {
  clearAllBadges(app.tenant(), 'u4')
  const page = await openChat('tom')
  await page.locator('.connected').waitFor({ state: 'attached' })
  const newOnes = () => newsOf(app.tenant(), 'u4').top('group', 'g1').lists.messageNew?.values.length
  await page.locator('[id^=header-my-space-button]:visible').click()
  await page.getByRole('dialog').waitFor()
  await say('u1', 'Said below the dialog.')
  await expect.poll(() => page.title()).toContain('(1)')
  expect(newOnes()).toBe(1)
  await page.keyboard.press('Escape')
  await expect.poll(newOnes).toBe(0)
  await message(page, 'Said below the dialog.').waitFor()
})

/** Puts many old messages before those that the browser has stored. */
const storeOldMessages = (page: Page, count: number) =>
  page.evaluate(async (wanted) => {
    const done = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) => request.addEventListener('success', () => resolve(request.result)))
    const database = await done(indexedDB.open('zv-db'))
    const items = database.transaction('items', 'readwrite').objectStore('items')
    const record = (await done(items.get('map/cachedMessagesMap'))) as { value: string }
    const map = JSON.parse(record.value)
    const list = map.g1.cachedSubmittedOrReceivedMessages
    const old = Array.from({ length: wanted }, (_, n) => ({
      id: `old${n}`,
      userId: `u${(Math.floor(n / 3) % 5) + 1}`,
      content: `<p>Line ${n} ${'and so on '.repeat(n % 17)}</p>`,
      messageType: 'TEXT',
      systemMessage: false,
      creationDate: list[0].creationDate - (wanted - n) * 600_000,
    }))
    map.g1.cachedSubmittedOrReceivedMessages = [...old, ...list]
    await done(items.put({ ...record, value: JSON.stringify(map) }))
    database.close()
  }, count)

test('a chat of 10,000 messages is there at once, and scrolls without a gap', async () => {
  const page = await openChat('jonas')
  await seeStored(page, 'cachedMessagesMap', 'Glückwunsch')
  await page.goto(`${app.origin}/version.json`) // without the app, which would store its own state
  await storeOldMessages(page, 10_000)
  await page.route('**/service/message/**', () => {}) // all comes from the storage
  await page.goto(`${app.origin}/#/group/messages?groupId=g1`)
  await page.locator('.zv-message').first().waitFor()

  const seen = await scroller(page).evaluate(async (box) => {
    const frame = () => new Promise((done) => requestAnimationFrame(done))
    let gaps = 0
    for (let step = 0; step < 80; step++) {
      box.scrollTop -= 600
      await frame()
      await frame()
      const { top, bottom, left } = box.getBoundingClientRect()
      const middle = document.elementFromPoint(left + box.clientWidth / 2, (top + bottom) / 2)
      if (!middle?.closest('.zv-messages-list')) gaps++
    }
    return { gaps, drawn: box.querySelectorAll('.zv-message').length }
  })
  expect(seen.gaps).toBe(0)
  expect(seen.drawn).toBeLessThanOrEqual(150)
})

test('on paper a chat is whole, with dates and without what stands around it; then its reader goes on where they were', async () => {
  for (let n = 0; n < 200; n++) await say('u5', `Line ${n}`)
  const page = await openChat('tom')
  await message(page, 'Line 0').waitFor() // where the new ones begin
  const look = () =>
    scroller(page).evaluate((box) => {
      const { top } = box.getBoundingClientRect()
      const first = [...box.querySelectorAll('.zv-message')].find((one) => one.getBoundingClientRect().top > top)!
      return [first.id, Math.round(first.getBoundingClientRect().top - top)]
    })
  await rendered(page)
  const before = await look()
  await page.emulateMedia({ media: 'print' })
  const printing = page.evaluate(
    () =>
      new Promise<[string, number]>((resolve) => {
        window.print = () => resolve([document.body.innerText, document.documentElement.scrollHeight])
      }),
  )
  await page.keyboard.press('Control+p')
  const [text, height] = await printing
  for (const n of [0, 100, 199]) expect(text).toContain(`Line ${n}\n`)
  expect(text).toContain(GROUP)
  expect(text).not.toMatch(/ ago|Today|User Directory|Members/)
  expect(height).toBeGreaterThan(200 * 20)
  expect(await page.locator('.composer').isVisible()).toBe(false)

  await page.emulateMedia({ media: 'screen' })
  await page.evaluate(() => dispatchEvent(new Event('afterprint')))
  await expect.poll(look).toEqual(before)
})

test('whoever reads on from long messages to short ones is never thrown back, and a quote leads to its message', async () => {
  for (let n = 0; n < 200; n++)
    writeMessage(app.tenant(), 'g6', {
      userId: 'u1',
      content: `<p>Line ${n} ${'and so on '.repeat(n < 30 ? 250 : 1)}</p>`,
      messageType: 'TEXT',
    })
  const quote = quoteOf(messagesOf(app.tenant(), 'g6').find(({ content }) => content.includes('Line 10 '))!)
  writeMessage(app.tenant(), 'g6', { userId: 'u1', content: 'Line 200 answers', messageType: 'TEXT', quote })
  const page = await app.openGroup('g6')
  await message(page, 'Line 0 ').locator('#first-new-message').waitFor()
  const seen = await scroller(page).evaluate(async (box) => {
    const frame = () => new Promise((done) => requestAnimationFrame(done))
    const lines: number[] = []
    while (lines.at(-1) !== 200 && lines.length < 300) {
      box.dispatchEvent(new WheelEvent('wheel'))
      box.scrollTop += 500
      await frame()
      await frame()
      const { bottom } = box.getBoundingClientRect()
      const last = [...box.querySelectorAll('.zv-message')].findLast(
        (each) => each.getBoundingClientRect().top < bottom,
      )
      lines.push(Number(/.*Line (\d+)/s.exec(last!.textContent)![1]))
    }
    return lines
  })
  expect(seen.at(-1)).toBe(200)
  expect(seen).toEqual(seen.toSorted((a, b) => a - b))

  await message(page, 'Line 200 answers').locator('.zv-quote').click()
  const quoted = page.locator(`#message_id_${quote.id}`)
  await expect.poll(() => quoted.evaluate((each) => each.getBoundingClientRect().top)).toBeGreaterThan(0)
})

test('the name of an event that is over or gone does not lead out of the chat', async () => {
  for (const [id, name] of Object.entries({ e10: 'Summer party', e99: 'Regatta' }))
    postSystemMessage(app.tenant(), 'g1', {
      type: 'EVENT_FINALIZED',
      value: { id, name, lastModifiedBy: 'u1', fromVote: false, openVote: false },
    })
  const page = await openChat('tom')
  await page.getByRole('button', { name: "'Regatta'" }).click()
  await page.getByText('The event doesn’t exist anymore.').first().waitFor()
  await page.getByRole('button', { name: "'Summer party'" }).click()
  await page.getByRole('dialog').getByText('Summer party').first().waitFor()
  await page.keyboard.press('Escape') // an open event has an address of its own
  await expect.poll(() => page.url()).toContain('/group/messages')
})

test('every kind of message shows what it holds', async () => {
  const page = await openChat('tom', PHONE)
  const seen = new Set<string>()
  const kinds = {
    picture: '.zv-message__picture img',
    pdf: '.message-file .zv-file-icon-pdf',
    recording: '.voice audio',
    video: '.zv-message__documents video',
    quote: '.zv-quote',
    deleted: '.file-hint:text("This document was deleted")',
    system: '.system:has-text("created a new event poll")',
  }
  /** Goes up by a part of the screen, and at the beginning of the chat down again: pictures can come later. */
  async function lookFurther() {
    for (const [kind, selector] of Object.entries(kinds)) if (await page.locator(selector).count()) seen.add(kind)
    await scroller(page).evaluate((box) => {
      const isAtBeginning = !box.scrollTop && !box.querySelector('.messages__older')
      box.dispatchEvent(new WheelEvent('wheel'))
      box.scrollBy(0, isAtBeginning ? box.scrollHeight : -300)
    })
    return [...seen].toSorted()
  }
  await expect.poll(lookFurther).toEqual(Object.keys(kinds).toSorted())
  expect(await page.title()).not.toContain('broken into')
  expect(await scroller(page).evaluate((box) => box.scrollWidth - box.clientWidth)).toBe(0)
})

test("in one's own bubbles code, notes and coloured texts can be read", async () => {
  const [black, white, yellow] = ['#000000', '#ffffff', '#ffff00']
  const content =
    `<pre><code>a</code></pre><p class="notice">a</p><p class="notice-warning">a</p><p><mark>a</mark> ` +
    `<span style="color: ${black}">a</span> <span style="color: ${white}">a</span> <span style="background-color: ${yellow}">a</span></p>`
  await app.cause('act', { action: 'message', userId: 'u4', groupId: 'g1', content })
  for (const colorScheme of ['light', 'dark'] as const) {
    const page = await openChat('tom', { colorScheme })
    const texts = page.locator('.is-own .zv-message__text').last().locator('code, .notice, .notice-warning, mark, span')
    await expect.poll(() => texts.count()).toBe(7)
    const contrasts = await texts.evaluateAll((elements) => {
      const canvas = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!
      const luminance = (layers: string[]) => {
        for (const layer of layers) {
          canvas.fillStyle = layer
          canvas.fillRect(0, 0, 1, 1)
        }
        const [r, g, b] = Array.from(canvas.getImageData(0, 0, 1, 1).data, (channel) => (channel / 255) ** 2.2)
        return 0.2126 * r! + 0.7152 * g! + 0.0722 * b!
      }
      return elements.map((element) => {
        const grounds: string[] = []
        for (let box: Element | null = element; box; box = box.parentElement)
          grounds.unshift(getComputedStyle(box).backgroundColor)
        const [dark, light] = [luminance(grounds), luminance([getComputedStyle(element).color])].toSorted(
          (a, b) => a - b,
        )
        return (light! + 0.05) / (dark! + 0.05)
      })
    })
    expect(Math.min(...contrasts)).toBeGreaterThan(4.5)
  }
})

test('photos and videos have room before they load, and keep their proportions', async () => {
  const send = (body: object) =>
    app.cause('act', {
      action: 'call',
      userId: 'u2',
      method: 'POST',
      path: 'message/v1/group/g1',
      body: { userId: 'u2', content: '', cmId: 1, systemMessage: false, ...body },
    })
  await send({ imageEmbeddedGalleryIds: ['gp4'] }) // upright
  await send({ cmId: 2, content: '<p>Three</p>', imageEmbeddedGalleryIds: ['gp1', 'gp2', 'gp3'] })
  await send({ cmId: 3, content: '<p>Film</p>', documentEmbeddedGalleryIds: ['gd4'] })
  for (const [options, widths] of [
    [PHONE, [273, 273, 273]],
    [{}, [300, 320, 320]],
  ] as const) {
    const page = await openChat('tom', options)
    const media = page.locator('.zv-message .media')
    const sizes = async () => {
      const boxes = await Promise.all([-3, -2, -1].map((place) => media.nth(place).boundingBox()))
      return boxes.map((box) => [Math.round(box!.width), Math.round((box!.width / box!.height) * 100) / 100])
    }
    await message(page, 'Film').locator('video').waitFor()
    await expect.poll(sizes).toEqual([
      [widths[0], 0.75],
      [widths[1], 1.33],
      [widths[2], 1.78],
    ])
    await message(page, 'Film').getByRole('button', { name: 'Einfahrt der Barge' }).click()
    await page.locator('.zv-message video[controls]').waitFor()
  }
})

test.each([
  [320, 256],
  [455, 213],
])(
  'enlarged until the window has %i × %i px, a chat shows its messages, and its tabs stay in reach',
  async (width, height) => {
    const page = await openChat('tom', { viewport: { width, height } })
    const box = (selector: string) => page.locator(selector).boundingBox()
    await expect
      .poll(async () => (await box('.composer'))!.y + (await box('.composer'))!.height)
      .toBeLessThanOrEqual(height)
    const messages = (await box('.zv-chat__messages'))!
    expect(messages.y).toBeGreaterThanOrEqual(0)
    expect(messages.height).toBeGreaterThan(100)
    await page.getByRole('link', { name: 'Members' }).click()
    await page.waitForURL(/members/)
  },
)
