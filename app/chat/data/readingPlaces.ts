import type { BadgeEntry } from '@/shell/Badge'
import type { Id, Ms } from '@/shell/records'
import { READING_PLACES as KEY } from '@/shell/storage/keys'
import { zvStorage } from '@/shell/storage/zvStorage'

/** The first message that somebody hasn't come to. */
export interface ReadingPlace extends Required<Pick<BadgeEntry, 'id' | 'createdAt'>> {
  /** So many messages there are from it on. */
  count: number
  /** The newest message that this browser had shown or sent by then. */
  knownUntil?: Ms
}

/** Where the user has stopped reading, for each chat that isn't read to its end. All tabs of the browser know it. */
export const readingPlaces = {
  of: (groupId: Id) => zvStorage.p[KEY + groupId] as ReadingPlace | undefined,
  set(groupId: Id, place?: ReadingPlace) {
    const key = KEY + groupId
    const held = readingPlaces.of(groupId)
    if (held?.id === place?.id && held?.count === place?.count && held?.knownUntil === place?.knownUntil) return
    if (!place) return zvStorage.set(key, undefined)
    zvStorage.p[key] = place
    zvStorage.changed(key) // the place moves on with each line
  },
  /** Whoever answers leaves the place where it is. Over a slow line the server's copies come late, the oldest first. */
  knows(groupId: Id, at: Ms = 0) {
    const place = readingPlaces.of(groupId)
    if (place) readingPlaces.set(groupId, { ...place, knownUntil: Math.max(at, place.knownUntil ?? 0) || undefined })
  },
}
