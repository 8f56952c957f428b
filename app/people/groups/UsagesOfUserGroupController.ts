import { computed, reactive, shallowRef } from 'vue'
import { newestOnly } from '@/shell/newestOnly'
import type { Id } from '@/shell/records'
import { usageKinds, type Usage, type UsageKind } from './usageKinds'

/** One kind of usages, which is loaded and can fail by itself. */
function useKind({ sections, find }: UsageKind, userGroupId: Id) {
  const usages = shallowRef<Usage[]>([])
  const state = shallowRef<'loading' | 'loaded' | 'failed'>('loading')
  const findNewest = newestOnly(find)

  async function load() {
    state.value = 'loading'
    try {
      const found = await findNewest(userGroupId)
      if (!found) return
      usages.value = found
      state.value = 'loaded'
    } catch {
      state.value = 'failed' // logged where it was loaded
    }
  }
  void load()

  /** The sections with their usages. Once loaded, empty ones go: their titles would stand over nothing. */
  const shown = computed(() =>
    sections
      .map((title) => ({ title, usages: usages.value.filter(({ section = title }) => section === title) }))
      .filter((section) => state.value !== 'loaded' || section.usages.length),
  )
  return reactive({ state, usages, sections: shown, load })
}

/** Where a user group is used, kind by kind. */
export function useUsagesOfUserGroupController(userGroupId: Id) {
  const kinds = usageKinds.map((kind) => useKind(kind, userGroupId))
  /** Whether nothing uses the group; known only when every kind has an answer. */
  const isUnused = computed(() => kinds.every(({ state, usages }) => state === 'loaded' && !usages.length))
  return { kinds, isUnused }
}
