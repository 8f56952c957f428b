const PAUSE = 500
const LONGEST_WAIT = 3000

/** Reports the first change of several at once, the others after a pause, and every three seconds while they go on. */
export function createDelayedReport(report: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let waitingSince = 0
  let lastChange = -Infinity
  let isDue = false

  function changed() {
    const now = performance.now()
    if (timer === undefined) waitingSince = now
    const pause = now - lastChange > PAUSE ? 0 : Math.min(PAUSE, waitingSince + LONGEST_WAIT - now)
    lastChange = now
    if (isDue) return // else whoever types fast on a slow phone would put it off
    isDue = !pause
    clearTimeout(timer)
    timer = setTimeout(flush, pause)
  }

  /** Reports at once what still waits. */
  function flush() {
    if (timer === undefined) return
    clearTimeout(timer)
    timer = undefined
    isDue = false
    report()
  }

  return { changed, flush }
}
