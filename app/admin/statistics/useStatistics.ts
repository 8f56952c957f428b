/*
 * Holds the state of a statistics screen: the chosen period, its dates as text, the figures and
 * whether they still fit. Entering the view reads the stored period and loads its figures;
 * choosing a period stores it and then takes the same path. While a request runs or after it
 * fails, the earlier figures stay, and `isOutdated` tells when they belong to another period.
 */
import { computed, reactive, ref, shallowRef } from 'vue'
import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import { newestOnly } from '@/shell/newestOnly'
import { useViewEvents } from '@/shell/useViewEvents'
import { reportFailure } from '@/ui/modal/reportFailure'
import { AppAdminStatisticService, type StatisticOverview } from './AppAdminStatisticService'
import { chosenPeriod, type Period } from './period'

const { formatDate, formatDateShort } = ZvDateFormatService

/**
 * Compares whole days, since the ends of "last 30 days" carry the time at which they were made.
 * After midnight the same choice counts as a new period, because its dates have moved.
 */
const isSame = (one: Period, other: Period) =>
  one.days === other.days && one.start.isSame(other.start, 'day') && one.end.isSame(other.end, 'day')

/** What a screen of statistics shows of the period chosen last; `controller` is its name in the log. */
export function useStatistics(controller: string) {
  const period = shallowRef(chosenPeriod())
  const errorGettingStatistic = ref(false)

  const dates = computed(() => {
    const days = [period.value.start, period.value.end].map((day) => day.toDate())
    // The year is left out just when both ends lie in the current one; otherwise both dates show
    // it.
    const isThisYear = days.every((day) => day.getFullYear() === new Date().getFullYear())
    return days.map((day) => (isThisYear ? formatDateShort(day) : formatDate(day, true))) as [string, string]
  })
  const overview = shallowRef<StatisticOverview>()
  /** The period to which the figures on screen belong. */
  const shownPeriod = shallowRef(period.value)

  const ask = newestOnly(AppAdminStatisticService.getStatisticForPeriod)
  async function load() {
    // Remembered because `period` can change during the wait; the answer must be noted under the
    // period it was asked for.
    const asked = period.value
    errorGettingStatistic.value = false
    try {
      const answer = await ask(asked.start, asked.end)
      if (!answer) return // another period was chosen meanwhile
      overview.value = answer
      shownPeriod.value = asked
    } catch (error) {
      errorGettingStatistic.value = true
      reportFailure(error, `${controller}: Error getting statistic`)
    }
  }

  function entered() {
    const chosen = chosenPeriod()
    // An equal period keeps the old object. `isOutdated` compares by identity, so a new object
    // would mark fitting figures as outdated on each visit.
    if (!isSame(chosen, period.value)) period.value = chosen
    void load()
  }
  useViewEvents({ entered })

  return reactive({
    overview,
    charts: computed(() => overview.value?.charts()),
    errorGettingStatistic,
    daysSelected: computed(() => period.value.days),
    startDateFormatted: computed(() => dates.value[0]),
    endDateFormatted: computed(() => dates.value[1]),
    /** The figures are still those of another period. */
    isOutdated: computed(() => Boolean(overview.value) && shownPeriod.value !== period.value),
    load,
    async choosePeriod(event: Event) {
      // The sheet has stored the choice by now, so `entered` finds it there. Closing it without a
      // choice changes and loads nothing.
      if (await AppAdminStatisticService.showChoosePeriodActionSheet(event)) entered()
    },
  })
}

export type Statistics = ReturnType<typeof useStatistics>
