/** What the last words of a page need to reach the others, in milliseconds. */
const SETTLES = 200

/** Not every browser has locks, and none has them for an address without encryption. */
const locks = () => globalThis.window?.navigator.locks as LockManager | undefined
const lockOf = (page: string) => `page/${page}`

/** Names this page among the tabs of the browser; nothing where they can't tell whether others live. */
let own: string | undefined

/** The browser gives the lock away when the page is gone, however it ended. */
function start() {
  if (!locks()) return
  own = crypto.randomUUID()
  void locks()!.request(lockOf(own), () => new Promise(() => {}))
}

/** Calls back in one page after the other, at once if nobody can tell: each knows by then what the last one has stored. */
function inTurn(lock: string, callback: () => void) {
  if (!locks()) return callback()
  const settle = () => new Promise((resolve) => setTimeout(resolve, SETTLES))
  void locks()!.request(lock, async () => {
    await settle()
    callback()
    await settle()
  })
}

/** Calls back when a page is gone, at once if nobody can tell. Pages that wait are called one after the other. */
const whenGone = (page: string | undefined, callback: () => void) =>
  page ? inTurn(lockOf(page), callback) : callback()

/** Whether another tab is open now. */
async function isOther(page: string) {
  if (page === own || !locks()) return false
  const { held = [] } = await locks()!.query()
  return held.some(({ name }) => name === lockOf(page))
}

/** The tabs in which the app is open: they share one storage. */
export const openPages = { start, own: () => own, inTurn, whenGone, isOther }
