import { computed, shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'
import type { Id } from '@/shell/records'
import type { UserWrapper } from './User'
import { UserCacheService } from './UserCacheService'
import * as userStore from './userStore'

/**
 * The user with this id, for a template: there at once when held, else loaded. Nothing while it loads, and for authors
 * who are no persons.
 */
export function useUser(id: MaybeRefOrGetter<Id | undefined | null>) {
  const loaded = shallowRef<UserWrapper>()

  watch(
    () => toValue(id),
    async (wanted) => {
      loaded.value = undefined
      if (!wanted) return
      const wrapper = await UserCacheService.getUser(wanted).catch(() => undefined)
      if (wanted === toValue(id) && typeof wrapper !== 'string') loaded.value = wrapper
    },
    { immediate: true },
  )

  return computed(() => userStore.find(toValue(id) ?? '') ?? loaded.value)
}
