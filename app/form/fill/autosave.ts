/** In milliseconds: the pause between the end of a save and the next one. */
const PAUSE = 5000
/** In milliseconds: a first save waits for the rest of the word. */
const SETTLE = 500

/**
 * Saves by itself a moment after a change, then with pauses, and never twice at once. `save` gives whether another save can
 * help: without that it waits for the next change.
 */
export function createAutosave(canSave: () => boolean, save: () => Promise<boolean>) {
  let running: Promise<void> | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let next = 0

  function changed() {
    if (timer || running || !canSave()) return
    timer = setTimeout(() => void saveNow(), Math.max(SETTLE, next - Date.now()))
  }

  function stop() {
    clearTimeout(timer)
    timer = undefined
  }

  async function run() {
    let goesOn = true
    try {
      goesOn = await save()
    } finally {
      running = undefined
      next = Date.now() + PAUSE
      if (goesOn) changed()
    }
  }

  function saveNow() {
    stop()
    if (canSave()) running ??= run()
    return running
  }

  return { changed, saveNow, stop, ended: async () => running }
}
