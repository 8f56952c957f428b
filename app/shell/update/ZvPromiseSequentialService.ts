import { sameSession } from '../session/sameSession'

/** The last call of each key. */
const last = new Map<string, Promise<unknown>>()

/** Makes the call when all earlier ones with the same key are over. Those that still wait when the user leaves fail. */
function run<Result>(key: string, call: () => Promise<Result>): Promise<Result> {
  const earlier = (last.get(key) ?? Promise.resolve()).catch(() => undefined)
  const result = sameSession(earlier).then(call)
  last.set(key, result)
  return result
}

export const ZvPromiseSequentialService = { run }
