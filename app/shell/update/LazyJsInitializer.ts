import { Config } from '../config'
import { appEvents } from '../events'

const scripts = new Map<string, Promise<void>>()

const nextTurn = (delay = 0) => new Promise((resolve) => setTimeout(resolve, delay))

/** Settles when the start-up is complete. */
export async function startupCompleted() {
  if (Config.startupCompleted) return
  await new Promise<void>((resolve) => {
    const stop = appEvents.on('update-service:after-startup', () => {
      stop()
      resolve()
    })
  })
}

async function load(id: string, url: string, loadAsync: boolean) {
  await startupCompleted()
  document.getElementById(id)?.remove()
  const script = document.createElement('script')
  script.id = id
  script.src = url
  script.setAttribute('async', String(loadAsync))

  await nextTurn()
  await new Promise((resolve, reject) => {
    script.addEventListener('load', resolve)
    script.addEventListener('error', () => reject(new Error(`Script ${url} could not be loaded`)))
    document.body.append(script)
  })
  await nextTurn(10)
}

/**
 * Loads a script of an outside service, once for each name and never before start-up is complete.
 * When that fails, a later call tries again.
 */
function loadScript(name: string, url: string, loadAsync = false, useNameAsId = false): Promise<void> {
  const known = scripts.get(name)
  if (known) return known
  const script = load(useNameAsId ? name : `async-script-${name}`, url, loadAsync).catch((error) => {
    scripts.delete(name)
    throw error
  })
  scripts.set(name, script)
  return script
}

export const LazyJsInitializer = {
  loadScript,
  /** True as soon as the script was asked for, also while it loads. */
  isAlreadyLoaded: (name: string) => scripts.has(name),
}
