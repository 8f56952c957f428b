/** In milliseconds: so long people wait for an answer, and no longer. */
export const PATIENCE = 3000

/** Gives nothing when it takes longer. */
export const inTime = <T>(work: Promise<T>, patience = PATIENCE) =>
  Promise.race([work, new Promise<undefined>((resolve) => setTimeout(resolve, patience, undefined))])
