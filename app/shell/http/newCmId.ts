const drawn = new Set<string>()

/**
 * The number that a new record gets from its sender, once: the server knows it again by that when it is sent a second
 * time, after a lost answer or after the app has died. No two people or tabs draw the same.
 */
export function newCmId() {
  const cmId = `${Date.now()}${Math.random().toString(36).slice(2)}`
  drawn.add(cmId)
  return cmId
}

/** Else an earlier run or another tab has drawn it, and can have sent it. */
export const isDrawnHere = (cmId: string) => drawn.has(cmId)
