import { open, shot, close, phone } from './.look.mjs'
let p = await open('/group/members?groupId=g3', 'tom')
await shot(p, 'm-author')
await p.locator('.zv-role').nth(1).locator('.zv-row button').first().click()
await p.waitForTimeout(400)
await shot(p, 'm-sheet')
await p.keyboard.press('Escape')
await p.evaluate(() => {
  window.long = []
  new PerformanceObserver((l) =>
    l.getEntries().forEach((e) => window.long.push([Math.round(e.startTime), Math.round(e.duration)])),
  ).observe({ entryTypes: ['longtask'] })
})
await p.waitForTimeout(600)
for (const n of [1, 2]) {
  await p.evaluate(() => {
    window.t0 = performance.now()
    window.long.length = 0
  })
  await p.getByRole('button', { name: 'Start chat' }).click()
  await p.locator('.picker .zv-person').first().waitFor()
  console.log('first rows', await p.evaluate(() => performance.now() - window.t0))
  await p.waitForTimeout(2500)
  console.log('open', await p.evaluate(() => JSON.stringify([window.t0, window.long.splice(0)])))
  await p.locator('.picker input').first().pressSequentially('mueller ann', { delay: 120 })
  await p.waitForTimeout(900)
  console.log(
    'typing',
    await p.evaluate(() => JSON.stringify(window.long.splice(0))),
    await p.locator('.picker .zv-person').count(),
  )
  await p.keyboard.press('Escape')
  await p.waitForTimeout(900)
}
await close()
