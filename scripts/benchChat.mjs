// The chat's part of the benchmark: what is done in the pages, and how long it takes.
const CHAT = 'Project Harbour'
const MESSAGES = 10_000

export async function openChat(page) {
  await page.locator('[data-ready=home]').getByText(CHAT, { exact: true }).click()
  await page.locator('.zv-message').first().waitFor()
  await page.locator('.connected').waitFor({ state: 'attached' })
}

/** Fills up what the browser has stored of a chat. The app must not run meanwhile: it would store its own state. */
export async function storeMessages(page, address, groupId) {
  await page.goto(`${address}/version.json`)
  await page.evaluate(
    async ([id, count]) => {
      const done = (request) =>
        new Promise((resolve, reject) => {
          request.addEventListener('success', () => resolve(request.result))
          request.addEventListener('error', () => reject(request.error))
        })
      const database = await done(indexedDB.open('zv-db'))
      const items = database.transaction('items', 'readwrite').objectStore('items')
      const record = await done(items.get('map/cachedMessagesMap'))
      const map = JSON.parse(record.value)
      const newest = map.g1.cachedSubmittedOrReceivedMessages.filter(({ id: name }) => !name.startsWith('old'))
      const old = Array.from({ length: count }, (_, n) => ({
        id: `old${n}`,
        userId: `u${(Math.floor(n / 3) % 5) + 1}`,
        content: `<p>Line ${n} ${'and so on '.repeat(n % 17)}</p>`,
        messageType: 'TEXT',
        systemMessage: false,
        creationDate: newest[0].creationDate - (count - n) * 600_000,
      }))
      map[id] = { ...map.g1, cachedSubmittedOrReceivedMessages: [...old, ...(id === 'g1' ? newest : [])] }
      await done(items.put({ ...record, value: JSON.stringify(map) }))
      database.close()
    },
    [groupId, MESSAGES],
  )
  await page.goto(`${address}/#/dashboard`)
  await page.locator('[data-ready=home]').waitFor()
}

/** How long a chat takes to open: from the click on the home screen to the drawn messages. */
export const timeOfOpening = (page) =>
  page.evaluate(async (name) => {
    const rows = [...document.querySelectorAll('[data-ready=home] .zv-row__main')]
    const start = performance.now()
    rows.find((row) => row.textContent.includes(name)).click()
    while (!document.querySelector('.zv-message')) await new Promise((drawn) => requestAnimationFrame(drawn))
    return performance.now() - start
  }, CHAT)

/** How long a message takes from the key that sends it to the other screen. Both browsers run on one clock. */
export async function timeOfMessage(from, to, text) {
  const seen = to.evaluate(async (wanted) => {
    while (![...document.querySelectorAll('.zv-message')].at(-1)?.textContent.includes(wanted))
      await new Promise((drawn) => requestAnimationFrame(drawn))
    return Date.now()
  }, text)
  await from.locator('.composer [contenteditable=true]').click()
  await from.keyboard.type(text)
  const sent = from.evaluate(
    () =>
      new Promise((resolve) => addEventListener('keydown', () => resolve(Date.now()), { capture: true, once: true })),
  )
  await from.waitForTimeout(50) // the listener is there
  await from.keyboard.press('Enter')
  return (await seen) - (await sent)
}

/** The most work that the page's main thread does at one go meanwhile, without the waits for other programs. */
export async function longestTask(page, work) {
  const categories = ['disabled-by-default-devtools.timeline', '__metadata']
  await page.context().browser().startTracing(page, { categories })
  await work()
  const { traceEvents } = JSON.parse(await page.context().browser().stopTracing())
  const isMain = ({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain'
  const threads = new Set(traceEvents.filter(isMain).map(({ pid, tid }) => `${pid} ${tid}`))
  const tasks = traceEvents.filter(({ name, pid, tid }) => name === 'RunTask' && threads.has(`${pid} ${tid}`))
  return Math.max(...tasks.map(({ tdur = 0 }) => tdur)) / 1000
}
