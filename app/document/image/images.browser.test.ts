// @vitest-environment node
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { PASSWORD } from '../../../backend/testClient'
import { servePage } from '@/testing/servePage'

/** A page with a list of people, and one list that can be sorted. */
const PAGE_SCRIPT = `
  import { createApp, h, reactive } from 'vue'
  import '/styles/theme.css'
  import { SortableService } from '/app/ui/directives/SortableService'
  import { ImageInMemoryCacheService } from '/app/ui/image/ImageInMemoryCacheService'
  import { ImageUrlService } from '/app/tenant/ImageUrlService'
  import UserAvatar from '/app/user/avatar/UserAvatar.vue'
  import ZvImage from '/app/ui/image/ZvImage.vue'
  import { detectPlatform } from '/app/start/platformDetection'
  import { AuthDataService } from '/app/shell/session/AuthDataService'
  import { UserService } from '/app/shell/session/UserService'

  detectPlatform()
  const state = reactive({ users: [], outside: undefined, fruits: ['apple', 'pear', 'plum'] })
  const avatar = ({ id, name }) => h(UserAvatar, { key: id, name, src: ImageUrlService.profileAvatar(id, 1000) })
  const fruit = (name) => h('li', { key: name, style: 'height: 40px' }, name)
  createApp(() => [
    h('ul', { id: 'fruits' }, state.fruits.map(fruit)),
    state.outside && h(ZvImage, { id: 'outside', src: state.outside, placeholder: 'article' }),
    h('div', { id: 'people', style: 'height: 400px; width: 60px; overflow: auto' }, state.users.map(avatar)),
  ]).mount('#app')
  Object.assign(window, { state, AuthDataService, UserService, ImageInMemoryCacheService, SortableService })
`

/**
 * Both servers are started once and shared by the tests. The list of outside requests is not
 * emptied in between, so a count in it covers the whole run.
 */
let site: Awaited<ReturnType<typeof servePage>>
let outside: Server
const askedOutside: string[] = []

beforeAll(async () => {
  site = await servePage(PAGE_SCRIPT, { backend: { users: 3000 } })
  // Notes path and headers in one line, such as "/picture.png {...}", and answers each request
  // with 404, so that the picture is missing for the page.
  outside = createServer((request, response) => {
    askedOutside.push(`${request.url} ${JSON.stringify(request.headers)}`)
    response.writeHead(404).end()
  })
  // Port 0 lets the system pick a free port. It is known only once the server listens, hence the
  // wait.
  await new Promise<void>((resolve) => outside.listen(0, '127.0.0.1', resolve))
})

afterAll(async () => {
  // When the start has failed, these may be undefined; an error here would add to the real one.
  await site?.stop()
  outside?.close()
})

/**
 * The page's script puts its names on the window as its last step, so once "state" is there, the
 * app is mounted and the services can be called.
 */
async function openPage() {
  const { page } = await site.open({ viewport: { width: 600, height: 700 } })
  await page.waitForFunction('"state" in window')
  return page
}
/**
 * The code is a string that runs in the page, where the names on the window can be used bare. A
 * promise that it yields is waited for.
 */
const run = (page: Page, code: string) => page.evaluate(code)

test('a list of 3,000 people only loads the pictures that are seen', async () => {
  const page = await openPage()
  const asked: string[] = []
  // Has to listen before the sign-in and the filling of the list, or early requests would be
  // missing from the count.
  page.on('request', (request) => request.url().includes('/avatar') && asked.push(request.url()))
  const username = site.server.signIns()[0]!.name
  await run(page, `AuthDataService.signIn('${username}', undefined, '${PASSWORD}', false)`)
  const users = [...site.server.tenant().users.values()]
  const people = users.map(({ id, firstname, lastname }) => ({ id, name: `${firstname} ${lastname}` }))
  // "void" keeps the 3,000 records from being sent back as the result.
  await run(page, `void (state.users = ${JSON.stringify(people)})`)
  await expect.poll(() => page.locator('#people img').count()).toBeGreaterThan(3)
  expect(asked.length).toBeLessThan(20)
  expect(asked.join()).not.toContain('TOKEN')

  // Whoever flies over the list waits only for the pictures at its end.
  const before = asked.length
  // Each of the 40 steps passes about 75 of the 3,000 people and lasts one frame, so the rows on
  // the way are seen only briefly.
  await run(
    page,
    `(async () => {
      const list = document.getElementById('people')
      for (let step = 1; step <= 40; step++) {
        list.scrollTop = (list.scrollHeight / 40) * step
        await new Promise(requestAnimationFrame)
      }
    })()`,
  )
  // The last person's address proves that the end has loaded; only then does the upper limit below
  // mean something.
  await expect.poll(() => asked.slice(before).join()).toContain(`/${users.at(-1)!.id}/avatar`)
  expect(asked.length - before).toBeLessThan(30)

  // An outside picture is asked for plainly; a missing one leaves the placeholder.
  const address = `http://127.0.0.1:${(outside.address() as AddressInfo).port}/picture.png`
  await run(page, `void (state.outside = '${address}')`)
  await expect.poll(() => askedOutside.length).toBe(1)
  await page.locator('#outside svg').waitFor()
  // The space after the path is the one before the headers, so the match also proves that no query
  // was added to the address.
  expect(askedOutside[0]).toMatch(/^\/picture\.png /)
  expect(askedOutside[0]).not.toMatch(/x-(auth|app|tenant)/i)
  await page.close()
})

test('dragging gives the list its new order once', async () => {
  const page = await openPage()
  await run(page, `SortableService.initSortableList('fruits', (...move) => (state.move = move), () => state.fruits)`)
  await page.locator('li', { hasText: 'apple' }).hover()
  await page.mouse.down()
  await page.locator('li', { hasText: 'pear' }).hover()
  // The pointer passes the pear first, so the apple moves in two stages. The wait for it in third
  // place keeps the mouse from being released too early.
  await page.locator('li', { hasText: 'plum' }).hover()
  await page.locator('li:nth-child(3)', { hasText: 'apple' }).waitFor()
  await page.mouse.up()
  // The apple went from index 0 to index 2. Had the move been applied twice, the list would be
  // plum, apple, pear.
  await expect.poll(() => run(page, 'state.move?.join()')).toBe('0,2')
  expect(await run(page, 'state.fruits.join()')).toBe('pear,plum,apple')
  expect(await page.locator('li').allTextContents()).toEqual(['pear', 'plum', 'apple'])
  // Dragging moves elements behind Vue's back; a later change of the data shows whether Vue still
  // puts them in the right places.
  await run(page, `void state.fruits.reverse()`)
  expect(await page.locator('li').allTextContents()).toEqual(['apple', 'plum', 'pear'])
  await page.close()
})
