import type { Iso, Ms } from '../records'

const DAY = 24 * 60 * 60_000

/** What has waited longer to be sent doesn't go out by itself any more: "see you at four today" was meant for that day. */
export const isOutdated = (writtenAt: Iso | Ms) => Date.now() - new Date(writtenAt).getTime() > DAY
