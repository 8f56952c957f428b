/*
 * Checks that `watchWay` keeps quiet about a navigation that a newer one has replaced, with two
 * routes whose components load only when the test lets them.
 */
import { expect, test } from 'vitest'
import { router, watchWay } from './router'

test('whoever wants another screen while one is loading is on the way until that one is there', async () => {
  const arrive: Record<string, () => void> = {}
  for (const path of ['/first', '/second']) {
    const load = () => new Promise<object>((resolve) => (arrive[path] = () => resolve({ template: '' })))
    router.addRoute({ path, component: load })
  }
  let isOnTheWay = false
  watchWay((is) => (isOnTheWay = is))
  const first = router.push('/first')
  await expect.poll(() => arrive['/first']).toBeDefined()
  const second = router.push('/second')
  await expect.poll(() => arrive['/second']).toBeDefined()
  // The first push ends as cancelled here, and `afterEach` passes over that failure; else the flag
  // would fall too early.
  arrive['/first']!()
  await first
  expect(isOnTheWay).toBe(true)
  arrive['/second']!()
  await second
  expect(isOnTheWay).toBe(false)
})
