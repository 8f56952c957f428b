/*
 * Loads what names a user group as seven independent lists, so one failing kind leaves the others
 * usable. Each list starts loading when it is created and can be loaded again through its own
 * `load`. `isUnused` combines their states and stays false while one is loading or has failed.
 */
import { computed, reactive, shallowRef } from 'vue'
import type { Id } from '@/shell/records'
import { newestOnly } from '@/shell/newestOnly'
import { UsagesOfUserGroupService as service } from './UsagesOfUserGroupService'

export interface Usages<Item> {
  items: Item[]
  state: 'loading' | 'loaded' | 'failed'
  load(): Promise<void>
}

/** One kind of usages, which is loaded and can fail by itself. The service has logged a failure. */
function usagesOf<Item>(check: () => Promise<Item[]>): Usages<Item> {
  const items = shallowRef<Item[]>([])
  const state = shallowRef<Usages<Item>['state']>('loading')
  const checkNewest = newestOnly(check)
  async function load() {
    state.value = 'loading'
    try {
      const found = await checkNewest()
      // Nothing comes back when a newer call has taken over, and that call sets the state. An
      // empty list is still truthy and goes on to `loaded`.
      if (!found) return
      items.value = found
      state.value = 'loaded'
    } catch {
      // Drops what an earlier load found, so a failed reload doesn't leave old items standing.
      items.value = []
      state.value = 'failed'
    }
  }
  // Nobody has to await this, since a failed check ends up in `state` rather than in a rejection.
  void load()
  // `reactive` unwraps the refs, which is why `isUnused` below reads `state` and `items` without
  // `.value`.
  return reactive({ items, state, load }) as Usages<Item>
}

/** What names a user group, kind by kind. */
export function useUsages(userGroupId: Id) {
  const usages = {
    channels: usagesOf(() => service.checkInWhichChannelsIsUserGroupActive(userGroupId)),
    groups: usagesOf(() => service.checkInWhichGroupsIsUserGroupActive(userGroupId)),
    formTemplates: usagesOf(() => service.checkInWhichFormTemplatesIsUserGroupActive(userGroupId)),
    calendars: usagesOf(() => service.checkInWhichCalendarsIsUserGroupActive(userGroupId)),
    maps: usagesOf(() => service.checkInWhichMapsIsUserGroupActive(userGroupId)),
    links: usagesOf(() => service.checkInWhichLinksIsUserGroupActive(userGroupId)),
    dispatchDefinitions: usagesOf(() => service.checkInWhichDispatchDefinitionsIsUserGroupActive(userGroupId)),
  }
  /** Known only when every check has an answer. */
  const isUnused = computed(() => Object.values(usages).every(({ state, items }) => state === 'loaded' && !items.length))
  // `isUnused` stays a ref here, unlike the fields inside each kind.
  return { ...usages, isUnused }
}
