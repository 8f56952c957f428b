import { zvRemoteLogger } from '../remoteLogger'

type Callback<T> = (data: T) => unknown

function logFailure(kind: string, key: string, error: unknown) {
  const text = `ZvUpdateService: Error calling ${kind} callback '${key}', error: `
  if (error instanceof Error) zvRemoteLogger.error(text + error.stack)
  else zvRemoteLogger.error(text, error)
}

/** Calls one callback; its failure, also a later one of its promise, is logged and stops nobody else. */
export function callSafely<T>(kind: string, key: string, callback: Callback<T>, data: T) {
  try {
    const result = callback(data)
    if (isPromise(result)) result.then(undefined, (error) => logFailure(kind, key, error))
    return result
  } catch (error) {
    logFailure(kind, key, error)
    return undefined
  }
}

export const isPromise = (value: unknown): value is PromiseLike<unknown> =>
  typeof (value as PromiseLike<unknown> | undefined)?.then === 'function'

/** Callbacks of one kind, called in the order in which their keys first came. `name` stands in the log. */
export function createCallbackRegistry<T = void>(name: string) {
  const callbacks = new Map<string, Callback<T>>()

  /** True when the key has a callback already; the log tells whose registration was refused. */
  function refuses(key: string) {
    if (!callbacks.has(key)) return false
    zvRemoteLogger.error(`ZvUpdateService: '${key}' already in ${name}`)
    return true
  }

  const set = (key: string, callback: Callback<T>) => void callbacks.set(key, callback)

  function add(key: string, callback: Callback<T>, override = false) {
    if (override || !refuses(key)) set(key, callback)
  }

  /** `kind` names the callbacks in the log. */
  function run(kind: string, data: T) {
    for (const [key, callback] of entries()) callSafely(kind, key, callback, data)
  }

  const remove = (key: string) => void callbacks.delete(key)
  const entries = () => [...callbacks]

  return { refuses, set, add, remove, run, entries }
}
