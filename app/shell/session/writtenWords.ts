import type { Id } from '../records'
import { isWritten } from '../storage/keys'
import { zvStorage } from '../storage/zvStorage'

const OWNER = 'writtenBy'

/** Deletes what was written here. */
function forget() {
  for (const key of Object.keys(zvStorage.p)) if (isWritten(key)) zvStorage.set(key, undefined)
}

/** Whoever is signed in finds the own words again, and never those of somebody else. */
function belongTo(userId: Id) {
  const owner = zvStorage.p[OWNER]
  if (owner === userId) return
  if (owner) forget()
  zvStorage.set(OWNER, userId)
}

/** What a user has written and not sent. It outlives a session that has ended by itself. */
export const writtenWords = {
  belongTo,
  forget,
  /** Nobody from a sign-out that the user chose until the next sign-in. */
  owner: () => zvStorage.p[OWNER] as Id | undefined,
  /** False from a sign-out that the user chose until the next sign-in: what comes late then is stored no more. */
  areKept: () => OWNER in zvStorage.p,
}
