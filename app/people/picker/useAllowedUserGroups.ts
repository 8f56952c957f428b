import { computed, ref, shallowRef } from 'vue'
import { byName } from '@/content/byName'
import { AppSystemService } from '@/tenant/AppSystemService'
import { normalForm } from '@/ui/utilities/normalForm'
import { nameOf } from '@/user/custom-fields/customFields'
import type { UserGroup } from '@/user/data/User'
import { UserCacheService } from '@/user/data/UserCacheService'

/** Of more groups than this the list shows the first few, so that people stay in sight. */
const MANY = 4

const mayRead = ({ readProtection }: UserGroup) => AppSystemService.isProtectedButAllowedForCurrentUser(readProtection)

/** The user groups that can be picked, that of all users first, the others by title; the text of the search narrows them. */
export function useAllowedUserGroups(text: () => string) {
  const groups = shallowRef<UserGroup[]>([])
  const state = ref<'loading' | 'loaded' | 'failed'>('loaded')
  const showsAll = ref(false)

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

  const matching = computed(() => {
    const wanted = normalForm(text().trim()) // phones add a blank to a word that they complete
    const found = groups.value.filter(({ title }) => normalForm(nameOf(title)).startsWith(wanted))
    const sorted = byName(found, ({ title }) => nameOf(title))
    return [...sorted.filter(({ everybody }) => everybody), ...sorted.filter(({ everybody }) => !everybody)]
  })
  const isCut = computed(() => !showsAll.value && !text().trim() && matching.value.length > MANY)

  return {
    state,
    exist: computed(() => groups.value.length > 0),
    shown: computed(() => (isCut.value ? matching.value.slice(0, MANY - 1) : matching.value)),
    isCut,
    load,
    showAll: () => void (showsAll.value = true),
    /** Adds a group that was just created. */
    add: (group: UserGroup) => void (groups.value = [...groups.value.filter(({ id }) => id !== group.id), group]),
  }
}
