import { computed, shallowRef, toRaw, triggerRef } from 'vue'
import type { Id } from '@/shell/records'
import type { User, UserWrapper } from './User'

/** Finds people with the same name among those whom the app knows. What shows them follows. */
export function createNamesakes(wrappers: ReadonlyMap<Id, UserWrapper>) {
  const changes = shallowRef()

  const byName = computed(() => {
    void changes.value
    const found = new Map<string, User[]>()
    for (const wrapper of wrappers.values()) {
      const { user, smallProfile } = toRaw(wrapper)
      const { userDisplayName: name, deleted } = toRaw(smallProfile)
      if (!deleted && !found.get(name)?.push(toRaw(user))) found.set(name, [toRaw(user)])
    }
    return found
  })

  return {
    /** To be called when somebody has come, gone or got another record. */
    changed: () => triggerRef(changes),
    /** The records of all who have this name. */
    withName: (name: string) => byName.value.get(name) ?? [],
  }
}
