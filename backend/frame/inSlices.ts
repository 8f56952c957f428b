import { unattended } from './unattended'

/** In milliseconds: nobody notices a wait of this length. */
export const SLICE = 10

/** For long work: who awaits what this gives lets everybody else get answers now and then. */
export function pauses() {
  let end = performance.now() + SLICE
  const begin = () => void (end = performance.now() + SLICE)
  return () => (performance.now() < end ? undefined : new Promise(setImmediate).then(begin))
}

/**
 * Works through a long list a little at a time, so that everybody else gets answers meanwhile. It begins at once, stops as
 * soon as `goesOn` says so, and calls `done` after the last entry. An entry that fails doesn't hold up the others.
 */
export function inSlices<T>(list: readonly T[], work: (entry: T) => void, done: () => void, goesOn = () => true) {
  let next = 0
  function slice() {
    if (!goesOn()) return
    const end = performance.now() + SLICE
    while (next < list.length && performance.now() < end) {
      const entry = list[next++]!
      unattended(() => work(entry))
    }
    if (next < list.length) setImmediate(slice)
    else done()
  }
  slice()
}
