import { computed, shallowReactive } from 'vue'
import type { BadgeEntry } from '@/shell/Badge'
import { t } from '@/shell/languages/texts'
import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import type { Id } from '@/shell/records'
import { bySortName } from '@/user/data/smallProfile'
import type { SmallProfile } from '@/user/data/User'
import { UserCacheService } from '@/user/data/UserCacheService'

/**
 * Who has joined a group lately. The server forgets it as soon as the tab has been opened: it is kept here for as long as
 * the group is open.
 */
export function createNewMembers() {
  const entries = shallowReactive(new Map<Id, BadgeEntry>())
  const profiles = shallowReactive(new Map<Id, SmallProfile>())

  async function load(id?: Id) {
    if (!id || profiles.has(id)) return
    const user = await UserCacheService.getUser(id).catch(() => undefined) // logged there
    if (typeof user === 'object') profiles.set(id, user.smallProfile)
  }

  /** Whoever was invited comes with the own registration: only its time is told then. */
  function addedText(id: Id, addedDate: string, by = '') {
    if (by === id) return addedDate
    const userName = profiles.get(by)?.userDisplayName ?? t('common.text.loading')
    return t('common.label.added_by', { userName, addedDate })
  }

  return {
    list: computed(() =>
      [...entries.values()]
        .map(({ id, originatorUserId, createdAt }) => ({
          id,
          profile: profiles.get(id),
          addedBy: addedText(id, ZvDateFormatService.formatDateAndTime(createdAt ?? Date.now()), originatorUserId),
        }))
        .toSorted((a, b) => bySortName(a.profile, b.profile)),
    ),
    add(added: BadgeEntry[] = []) {
      for (const entry of added) {
        entries.set(entry.id, entry)
        void load(entry.id)
        void load(entry.originatorUserId)
      }
    },
    /** Whoever has left again is no news. */
    membersChanged(now: Id[], before: Id[]) {
      for (const id of entries.keys()) if (before.includes(id) && !now.includes(id)) entries.delete(id)
    },
    clear: () => entries.clear(),
  }
}
