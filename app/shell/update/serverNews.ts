/** In milliseconds: what changes by the time alone is nobody's news. */
const LONGEST = 1_800_000

/**
 * Since when the server, which tells of changes, has told of none; nothing while it doesn't tell. Devices set their clocks: these
 * times are those of the page.
 */
let quietSince: number | undefined

/** What the server tells by itself needn't be asked for. */
export const serverNews = {
  /** The server tells of changes from now on, or has told of one. */
  heard: () => void (quietSince = performance.now()),
  /** An answer is missing: what has asked for it asks again. */
  missed: () => void (quietSince &&= performance.now()),
  /** Nobody tells any more. */
  ended: () => void (quietSince = undefined),
  tells: () => quietSince !== undefined,
  /** Whether anything can be new to whoever has asked at that time. */
  canBeSince: (time: number) => quietSince === undefined || time <= quietSince || performance.now() - time >= LONGEST,
}
