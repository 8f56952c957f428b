import { toRaw } from 'vue'
import { serverClock } from '../http/serverClock'
import { ServerErrorService } from '../http/ServerErrorService'
import type { Id, Iso } from '../records'
import { sameSession } from '../session/sameSession'
import { UserService } from '../session/UserService'
import { singleFlight } from '../singleFlight'
import { pauseAfter } from '../update/lifecycle'
import { ZvUpdateService } from '../update/ZvUpdateService'
import { PATIENCE } from './inTime'
import type { Waiting, WaitingItems } from './waitingItems'

const DAY = 24 * 60 * 60_000

/** What has waited longer to be sent doesn't go out by itself any more: "see you at four today" was meant for that day. */
const isOutdated = (writtenAt: Iso) => serverClock.now() - new Date(writtenAt).getTime() > DAY

interface Options<Item> {
  /** The server doesn't want it, or it has waited too long. It stays here, unless this takes it away. */
  refused?(item: Item, error?: unknown): void
  /** It keeps its sense, however late it goes out. */
  isLasting?: boolean
}

interface Outcome<Answer> {
  resolve(answer?: Answer): void
  reject(error: unknown): void
}

/**
 * For what people write: it stands there at once, and follows by itself when there is a line, in order, once, also over a
 * restart, whatever its writer does meanwhile. `deliver` can be called again after a lost answer: nothing may come of that twice.
 */
export function createOutbox<Item extends Waiting, Answer>(
  items: WaitingItems<Item>,
  deliver: (item: Item, isOver: () => boolean) => Promise<Answer>,
  { refused, isLasting = false }: Options<Item> = {},
) {
  const outcomes = new WeakMap<Item, Outcome<Answer>>()
  let failures = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  const nextIn = (place: Id) => items.of(place).find(({ hasFailed }) => !hasFailed)
  const sending = singleFlight(async (isOver, place: Id) => {
    let next = nextIn(place)
    // Those behind one that has to wait keep their place.
    while (next && !isOver() && (await attempt(next, isOver))) next = nextIn(place)
  })

  /** Resolves to whether the next one can follow. */
  async function attempt(item: Item, isOver: () => boolean) {
    try {
      const answer = await sameSession(deliver(item, isOver))
      failures = 0
      if (items.has(item)) items.remove(item)
      outcomes.get(toRaw(item))?.resolve(answer)
      return true
    } catch (error) {
      return fail(item, error, isOver)
    }
  }

  function fail(item: Item, error: unknown, isOver: () => boolean) {
    const endsSession = ServerErrorService.endsSession(error)
    if (isOver() && !endsSession) return false
    const { hasEndedSession } = item
    // What ends the next session as well has the fault itself, such as words that a firewall refuses.
    const isCutOff = endsSession ? !hasEndedSession : ServerErrorService.isPassing(error)
    items.change(item, { hasFailed: !isCutOff, isCutOff, hasEndedSession: hasEndedSession || endsSession })
    if (isCutOff) {
      outcomes.get(toRaw(item))?.resolve()
      timer ??= setTimeout(tryAgain, pauseAfter(++failures))
      return false
    }
    if (items.has(item)) refused?.(item, error)
    outcomes.get(toRaw(item))?.reject(error)
    return true
  }

  function tryAgain() {
    timer = undefined
    if (ZvUpdateService.isOnline()) goOn() // else the line tells when it is back
  }

  /** Goes on with what the last run or session had no time for, and with what has found no server. */
  function goOn() {
    for (const item of items.all().slice()) {
      if (!isLasting && !item.hasFailed && isOutdated(item.createdAt)) {
        items.change(item, { hasFailed: true, isCutOff: false })
        refused?.(item)
      } else if (item.isCutOff && item.hasFailed) items.change(item, { hasFailed: false }) // as earlier versions have stored it
      if (!item.hasFailed) void sending.joinNext(items.placeOf(item))
    }
  }

  /**
   * Resolves with nothing when it takes longer than people wait: it follows by itself then. Fails when the server refuses it
   * before; it stays here then.
   */
  function follow(item: Item): Promise<Answer | undefined> {
    const outcome = new Promise<Answer | undefined>((resolve, reject) => {
      outcomes.set(toRaw(item), { resolve, reject })
      setTimeout(resolve, PATIENCE, undefined)
    })
    outcome.catch(() => undefined) // where it stands, it says so itself
    void sending.joinNext(items.placeOf(item))
    return outcome
  }

  /** The order is that of the writing, also when the device's clock is set back in between. */
  function dateAfter(others: readonly Item[]) {
    const newest = Math.max(...others.map(({ createdAt }) => Date.parse(createdAt)))
    return new Date(Math.max(serverClock.now(), newest + 1)).toISOString()
  }

  return {
    start() {
      // A session can end while the app starts: what its user has written waits for them.
      const restore = () => UserService.signedIn() && items.restore(goOn)
      ZvUpdateService.afterStartup(items.key, restore)
      ZvUpdateService.onSignInAndSignOut(items.key, restore, items.clear)
      ZvUpdateService.onResumeOrOnline(items.key, goOn)
    },
    /** What is written is stored when this returns: nobody has to wait for the rest. */
    send: (item: Omit<Item, keyof Waiting> & Pick<Waiting, 'cmId'>) =>
      follow(items.add({ ...item, createdAt: dateAfter(items.all()) } as Item)),
    sendAgain(item: Item) {
      items.change(item, { hasFailed: false, isCutOff: false })
      return follow(item)
    },
  }
}
