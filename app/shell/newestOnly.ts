/**
 * For requests whose answers can overtake each other: only the newest call gets its answer.
 * An older one resolves with nothing when it comes late, also when it failed.
 */
export function newestOnly<Arguments extends unknown[], Result>(request: (...args: Arguments) => Promise<Result>) {
  let newest = 0
  return async (...args: Arguments): Promise<Result | undefined> => {
    const mine = ++newest
    try {
      const result = await request(...args)
      return mine === newest ? result : undefined
    } catch (error) {
      if (mine === newest) throw error
      return undefined
    }
  }
}
