import { zvRemoteLogger } from './remoteLogger'

/**
 * The listeners of one service's record. Each has a name of its own, is called at once with a record that is already
 * there, and again after each change.
 */
export function createNamedListeners<T>(owner: string, registry: string, current: () => T | undefined) {
  const listeners = new Map<string, (record: T) => void>()

  /** A name that is taken keeps its listener, unless `allowReplace` is set. */
  function add(name: string, listener: (record: T) => void, allowReplace = false, noImmediateCall = false) {
    if (listeners.has(name) && !allowReplace) {
      zvRemoteLogger.error(`${owner}: '${name}' already in ${registry}`)
      return
    }
    const record = current()
    if (record !== undefined && !noImmediateCall) listener(record)
    listeners.set(name, listener)
  }

  function notify(record: T) {
    for (const [name, listener] of listeners) {
      try {
        listener(record)
      } catch (error) {
        zvRemoteLogger.error(`${owner}: Error calling listener '${name}', error: ${(error as Error).stack}`)
      }
    }
  }

  return { add, notify }
}
