import { zvHelper } from '@/shell/config'

/** What takes the place of native plugins where the device build runs in a browser: tests put it there. */
const standIns = () => (globalThis as { deviceStandIns?: Record<string, unknown> }).deviceStandIns ?? {}

/** Whether there is anything to ask: on a device every plugin answers, if only that it isn't there. */
export const mayHavePlugin = (name: string) => zvHelper.isNativeShellPresent() || name in standIns()

const registered = new Map<string, unknown>()

async function find<Plugin>(name: string): Promise<{ plugin: Plugin }> {
  if (!zvHelper.isNativeShellPresent()) {
    if (!(name in standIns())) throw new Error(`A browser has no ${name}`)
    return { plugin: standIns()[name] as Plugin }
  }
  const { registerPlugin } = await import('@capacitor/core')
  if (!registered.has(name)) registered.set(name, registerPlugin(name))
  return { plugin: registered.get(name) as Plugin }
}

/**
 * Works with a plugin of the native app; fails where there is none. A plugin answers to every name, "then" included, so it
 * must never be what a promise resolves with.
 */
export async function withPlugin<Plugin, Result>(name: string, work: (plugin: Plugin) => Promise<Result>) {
  const { plugin } = await find<Plugin>(name)
  return work(plugin)
}
