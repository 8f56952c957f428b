import { computed, ref, shallowRef } from 'vue'
import { byName } from '@/content/byName'
import { AppSystemService } from '@/tenant/AppSystemService'
import { findByName } from '@/ui/utilities/findText'
import { nameOf } from '@/user/custom-fields/customFields'
import type { UserGroup } from '@/user/data/User'
import { UserCacheService } from '@/user/data/UserCacheService'
import { useFewFirst } from './useFewFirst'

const mayRead = ({ readProtection }: UserGroup) => AppSystemService.isProtectedButAllowedForCurrentUser(readProtection)

/** The user groups that can be picked, that of all users first, the others by title; the text of the search narrows them. */
export function useAllowedUserGroups(text: () => string) {
  const groups = shallowRef<UserGroup[]>([])
  const state = ref<'loading' | 'loaded' | 'failed'>('loaded')

  const take = (loaded: UserGroup[]) => (groups.value = loaded.filter(mayRead))

  async function load() {
    state.value = 'loading'
    try {
      take(await UserCacheService.loadUserGroups(take))
      state.value = 'loaded'
    } catch {
      state.value = 'failed' // logged there
    }
  }

  const sorted = computed(() => {
    const all = byName(groups.value, ({ title }) => nameOf(title))
    return [...all.filter(({ everybody }) => everybody), ...all.filter(({ everybody }) => !everybody)]
  })
  const matching = computed(() => findByName(sorted.value, text(), ({ title }) => nameOf(title)))

  return {
    state,
    exist: computed(() => groups.value.length > 0),
    ...useFewFirst(() => matching.value, text),
    load,
    /** Adds a group that was just created. */
    add: (group: UserGroup) => void (groups.value = [...groups.value.filter(({ id }) => id !== group.id), group]),
  }
}
