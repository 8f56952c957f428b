import type { Page } from 'playwright-core'

type Methods = Record<string, (options?: any) => unknown>

/**
 * Gives the device build in a browser the plugins of a phone: their methods run in the test. They are there from the next
 * page load on. The returned function sends an event of a plugin to the app.
 */
export async function provideDevice(page: Page, plugins: Record<string, Methods>) {
  await page.exposeFunction('callDevice', (plugin: string, method: string, options: unknown) =>
    plugins[plugin]![method]!(options),
  )
  const methods = Object.entries(plugins).map(([name, own]) => [name, Object.keys(own)] as const)
  await page.addInitScript((names) => {
    const listeners = new Map<string, (data: unknown) => void>()
    /** Events that have started the app, and wait until it listens. */
    const waiting = new Map<string, unknown>()
    const { callDevice } = window as any
    const standIn = (plugin: string, own: readonly string[]) => ({
      addListener: async (event: string, listener: (data: unknown) => void) => {
        listeners.set(event, listener)
        if (waiting.has(event)) listener(waiting.get(event))
      },
      ...Object.fromEntries(own.map((method) => [method, (options: unknown) => callDevice(plugin, method, options)])),
    })
    Object.assign(window, {
      deviceStandIns: Object.fromEntries(names.map(([name, own]) => [name, standIn(name, own)])),
      tellApp: (event: string, data: unknown) => (listeners.get(event) ?? (() => waiting.set(event, data)))(data),
    })
  }, methods)
  return (event: string, data: unknown) =>
    page.evaluate(([name, content]) => (window as any).tellApp(name, content), [event, data] as const)
}

/** What the system tells the app about its place on the screen: "pause", "resume" or "active". */
export const tellLifecycle = (page: Page, ...names: string[]) =>
  page.evaluate((all) => all.forEach((name) => document.dispatchEvent(new Event(name))), names)
