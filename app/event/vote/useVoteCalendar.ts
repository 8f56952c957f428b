import { computed, reactive, ref, watch } from 'vue'
import type { Id } from '@/shell/records'
import { deviceCalendar, type DeviceEntry } from '@/ui/date-choice/deviceCalendar'
import type { VoteOption } from './votes'

const dayOf = ({ date }: VoteOption) => date!.dateInfos!.startAsRealDate

/** What the device's calendar holds on the days of a poll; nothing where there is none. */
export function useVoteCalendar(getDates: () => VoteOption[]) {
  const { service } = deviceCalendar
  if (!service) return undefined

  const entries = reactive<Record<Id, DeviceEntry[]>>({})
  const hasNoPermission = ref(false)
  const hasFailed = ref(false)
  const shownId = ref<Id>()
  const shown = computed(() => getDates().find(({ id }) => id === shownId.value))

  async function load(option: VoteOption) {
    try {
      entries[option.id] = await service!.getCalendarEntriesForDate(dayOf(option))
      hasFailed.value = false
    } catch {
      hasFailed.value = true // logged by the service
    }
  }
  const permission = service.requestReadPermission().catch(() => false)
  async function loadAll(dates: VoteOption[]) {
    hasNoPermission.value = !(await permission)
    if (!hasNoPermission.value) await Promise.all(dates.map(load))
  }
  // All days are loaded with each change: a date that somebody moves lies on another one.
  watch(getDates, loadAll, { immediate: true })

  return reactive({
    hasNoPermission,
    hasFailed,
    shownId,
    day: computed(() => shown.value && dayOf(shown.value)),
    entries: computed(() => shown.value && entries[shown.value.id]),
    isBusy: ({ id }: VoteOption) => Boolean(entries[id]?.length),
    show: ({ id }: VoteOption) => void (shownId.value = id),
  })
}
export type VoteCalendar = NonNullable<ReturnType<typeof useVoteCalendar>>
