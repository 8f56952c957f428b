import { watchSession } from './session/sameSession'

interface Flight<Result> {
  result: Promise<Result>
  isOver(): boolean
}

/**
 * For a load that many ask for at once: they share one. Loads whose first argument differs (the id of a group) run beside
 * each other. `load` gets `isOver`, which is true when its answer is worth nothing any more: the user has left, or `forget`
 * was called.
 */
export function singleFlight<Arguments extends unknown[], Result>(
  load: (isOver: () => boolean, ...args: Arguments) => Promise<Result>,
) {
  type Key = Arguments[0]
  const flights = new Map<Key, Flight<Result>>()

  function running(key?: Key) {
    const flight = flights.get(key)
    return flight && !flight.isOver() ? flight.result : undefined
  }

  function begin(...args: Arguments) {
    const [key] = args
    const flight = { isOver: watchSession() } as Flight<Result>
    flight.result = load(() => flight.isOver(), ...args).finally(() => {
      if (flights.get(key) === flight) flights.delete(key)
    })
    flights.set(key, flight)
    return flight.result
  }

  /** The load that runs, or a new one. */
  const join = (...args: Arguments) => running(args[0]) ?? begin(...args)

  return {
    join,
    /** A load that begins from now on: the one that runs may have been answered before a change. */
    joinNext(...args: Arguments) {
      const earlier = running(args[0])
      if (!earlier) return begin(...args)
      const hasLeft = watchSession()
      const follow = () => (hasLeft() ? earlier : join(...args))
      return earlier.then(follow, follow)
    },
    isRunning: (key?: Key) => Boolean(running(key)),
    /** Resolves when no load runs; never fails. */
    async settled(key?: Key) {
      while (running(key)) await running(key)!.catch(() => undefined)
    },
    /** Nobody joins the running loads any more, or that of one key. */
    forget(key?: Key) {
      for (const [name, flight] of flights) if (key === undefined || key === name) flight.isOver = () => true
    },
  }
}

/** In milliseconds. */
const PACE = 3000

/**
 * For what very many people can cause at once, as when everybody votes: the first time it is done at once, and for all that
 * comes in the next seconds only once more, after them. `work` never fails.
 */
export function inPace<Arguments extends unknown[]>(work: (...args: Arguments) => unknown) {
  const flights = singleFlight(async (_isOver, ...args: Arguments) => {
    await work(...args)
    await new Promise((resolve) => setTimeout(resolve, PACE))
  })
  return (...args: Arguments) => void flights.joinNext(...args)
}
