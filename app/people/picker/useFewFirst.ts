import { computed, ref } from 'vue'

/** Of more groups than this the list shows the first few, so that people stay in sight. */
const MANY = 4

/** The beginning of a list, until all of it is wanted or somebody searches in it. */
export function useFewFirst<T>(all: () => T[], text: () => string) {
  const showsAll = ref(false)
  const isCut = computed(() => !showsAll.value && !text().trim() && all().length > MANY)
  return {
    shown: computed(() => (isCut.value ? all().slice(0, MANY - 1) : all())),
    isCut,
    showAll: () => void (showsAll.value = true),
  }
}
