/*
 * Measures what typing into the people picker costs the browser. For each search text it collects
 * long tasks and a CPU profile over at least 1.2 seconds, then prints them with the number of
 * people listed and the eight functions that took the most time of their own.
 */
import { open, shot, close, phone } from './.look.mjs'
let p = await open('/dashboard', 'tom')
await p.evaluate(() => {
  window.long = []
  new PerformanceObserver((l) => l.getEntries().forEach((e) => window.long.push(Math.round(e.duration)))).observe({
    entryTypes: ['longtask'],
  })
})
await p.getByRole('button', { name: 'Start chat' }).click()
await p.waitForTimeout(3000)
const c = await p.context().newCDPSession(p)
await c.send('Profiler.enable')
// In microseconds: a sample every 0.2 ms.
await c.send('Profiler.setSamplingInterval', { interval: 200 })
// The empty text comes last and measures clearing the field.
for (const w of ['a', 'am', 'b', 'l', '']) {
  await p.evaluate(() => (window.long.length = 0))
  await c.send('Profiler.start')
  await p.locator('.picker input').first().fill(w)
  await p.waitForTimeout(1200)
  const { profile } = await c.send('Profiler.stop')
  const self = {}
  const dt = profile.timeDeltas
  const byId = new Map(profile.nodes.map((n) => [n.id, n]))
  profile.samples.forEach((s, i) => {
    const n = byId.get(s).callFrame
    const k = n.functionName + ':' + n.url.split('/').pop() + ':' + n.columnNumber
    // timeDeltas are microseconds too: five samples of 200 add 1 ms to their function.
    self[k] = (self[k] || 0) + dt[i] / 1000
  })
  console.log(
    JSON.stringify(w),
    await p.evaluate(() => JSON.stringify(window.long)),
    await p.locator('.picker .zv-person').count(),
    Object.entries(self)
      .filter(([k]) => !/idle|program/.test(k))
      .sort((a, b) => b[1] - a[1])
      .slice(0, 8)
      .map(([k, v]) => k + ' ' + v.toFixed(0))
      .join(' | '),
  )
}
await close()
