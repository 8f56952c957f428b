import { watchSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { succeeds } from '@/shell/succeeds'

const PREFIX = 'pictures-'
const WEEK = 7 * 24 * 60 * 60 * 1000

/**
 * At these addresses the picture never changes. Whole files are always asked for, since the server notes who has opened them,
 * but for those in the texts of posts and forms.
 */
const LASTING =
  /[?&](last_modified|size)=\d|\/gallery\/[^/?]+\/(small|medium|preview)$|\/(article|template\/.+)\/gallery\/[^/?]+$/

let opening: Promise<Cache> | undefined

/** Each week begins anew, and the one before goes with the next, so that nothing stays that nobody looks at any more. */
async function open() {
  const name = PREFIX + Math.floor(Date.now() / WEEK)
  const last = (await caches.keys()).findLast((other) => other.startsWith(PREFIX) && other !== name)
  await drop((other) => other !== name && other !== last)
  return caches.open(name)
}

async function drop(isObsolete: (name: string) => boolean, beginning = '') {
  const names = (await caches.keys()).filter((name) => name.startsWith(PREFIX) && isObsolete(name))
  await Promise.all(names.map((name) => empty(name, beginning)))
}

/** A store that was in use stays on the disk when it is deleted, but for what it no longer holds. */
async function empty(name: string, beginning: string) {
  const store = await caches.open(name)
  const obsolete = (await store.keys()).filter(({ url }) => url.startsWith(beginning))
  await Promise.all(obsolete.map((request) => store.delete(request)))
  if (!beginning) await caches.delete(name)
}

/** Browsers offer the store to https and localhost only, and some forbid it. */
const mayKeep = (url: string) => UserService.signedIn() && LASTING.test(url) && 'caches' in globalThis

async function read(url: string) {
  try {
    const own = await (await (opening ??= open())).match(url)
    const picture = await (own ?? (await caches.match(url)))?.text()
    if (picture && !own) keptPictures.keep(url, picture)
    return picture
  } catch {
    return undefined // it is loaded instead
  }
}

async function keep(url: string, dataUrl: string) {
  if (!mayKeep(url)) return
  const isOver = watchSession()
  const store = await (opening ??= open())
  if (!isOver()) await store.put(url, new Response(dataUrl))
}

/** The user's pictures over a reload, until the sign-out: what the browser keeps by itself would stay for the next person. */
export const keptPictures = {
  /** Gives nothing at once for pictures that are never kept. */
  find: (url: string) => (mayKeep(url) ? read(url) : undefined),
  keep: (url: string, dataUrl: string) => void succeeds(keep(url, dataUrl)),
  /** Lets go of the pictures whose addresses begin so: without a beginning, of all. */
  forget(beginning: string) {
    if (!beginning) opening = undefined
    if ('caches' in globalThis) void succeeds(drop(() => true, beginning))
  },
}
