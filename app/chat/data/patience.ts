/** How long the messages of a chat keep their order when one of them doesn't get on. */
import { percentOfAll } from '@/document/list/documentTexts'
import type { Ms } from '@/shell/records'
import type { CachedMessage } from './CachedMessage'
import { needsUpload } from './messageRules'

/** So long, in milliseconds, the later messages wait for one that the server keeps failing on. */
const WITH_WORDS = 20_000
/** "That's the broken one" belongs behind its photo, also on a slow line. */
const WITH_FILES = 3 * 60_000
/** So often it is reckoned whether the files will arrive in that time: nobody waits for a film. */
const LOOKS_EVERY = 20_000

export const pause = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

/** Until when the later messages wait for one. */
const heldUntil = new WeakMap<CachedMessage, Ms>()

export function left(message: CachedMessage) {
  if (!heldUntil.has(message)) heldUntil.set(message, Date.now() + (needsUpload(message) ? WITH_FILES : WITH_WORDS))
  return Math.max(0, heldUntil.get(message)! - Date.now())
}

/** Resolves when the later messages have waited long enough for the files of one, or would have to. */
export async function end(message: CachedMessage) {
  const percent = () => percentOfAll(message.addedDocuments)
  const [began, before] = [Date.now(), percent()]
  while (left(message)) {
    await pause(Math.min(left(message), LOOKS_EVERY))
    const speed = (percent() - before) / (Date.now() - began)
    if (speed > 0 && (100 - percent()) / speed > left(message)) return
  }
}

/** Words don't get through either: what the later messages have waited says nothing about the files before them. */
export const renew = (messages: CachedMessage[]) => messages.forEach((message) => heldUntil.delete(message))
