import { computed, ref, shallowRef, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { NavigationService } from '@/navigation/NavigationService'
import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { Id } from '@/shell/records'
import { useIntervalWhileShown } from '@/shell/update/refreshWhileShown'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { useViewEvents } from '@/shell/useViewEvents'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { keptDay } from '@/ui/date-choice/useMonth'
import { useVisitorRefresh } from '@/ui/utilities/visitorRefresh'
import type { CalendarEntryWrapper } from '../data/Calendar'
import { CalendarCacheService } from '../data/CalendarCacheService'

/** How often the open calendar looks for what others have written; milliseconds. */
const INTERVAL = 20_000

/** The screen of one calendar; every calendar has its own. */
export function useCalendarController(calendarId: Id) {
  const calendarWrapper = computed(() => CalendarCacheService.find(calendarId))
  const entries = computed(() => {
    ZvLanguageService.getLanguage() // days begin at other moments after a journey
    const calendar = calendarWrapper.value?.calendar
    return calendar?.entries.map((entry) => CalendarCacheService.initCalendarEntryWrapper(calendar, entry)) ?? []
  })

  const view = ref<'calendar' | 'list'>('calendar')
  const pickedDay = keptDay()
  /** The entry with which the list begins. */
  const readId = shallowRef<Id>()

  function readOn({ entry }: CalendarEntryWrapper) {
    readId.value = entry.entryId
    view.value = 'list'
  }
  watch(view, (now) => now === 'calendar' && (readId.value = undefined))

  /** A link names one entry: its day is picked once. */
  const route = useRoute()
  const router = useRouter()
  const wantedId = shallowRef(route.query.entryId)
  /** Takes the entry out of the address, so that the same link leads there again. */
  function leaveLink() {
    const { entryId, ...query } = route.query
    if (entryId && entryId === wantedId.value) void router.replace({ query })
    wantedId.value = null
  }
  watch(
    [wantedId, entries],
    () => {
      const wanted = entries.value.find(({ entry }) => entry.entryId === wantedId.value)
      if (!wanted) return
      leaveLink()
      view.value = 'calendar'
      pickedDay.value = wanted.start
    },
    { immediate: true },
  )
  watch(
    () => route.query.entryId,
    (id) => {
      if (route.params.calendarId !== calendarId) return
      wantedId.value = id ?? null
      if (id) void refresh()
    },
  )

  /** Somebody can have deleted the entry since the link was sent. */
  function tellIfGone() {
    const isThere = entries.value.some(({ entry }) => entry.entryId === wantedId.value)
    if (!wantedId.value || !calendarWrapper.value || isThere) return
    leaveLink()
    NotificationFactory.info(t('mynotifications.popup.title.does_not_exist_anymore'))
  }
  const refresh = () => CalendarCacheService.refresh().then(tellIfGone, () => undefined)
  const isShown = useViewEvents({
    entered() {
      ZvUpdateService.afterStartup(
        'calendar',
        () => {
          NavigationService.closeTheWronglyOpenedArticleDialog()
          return refresh()
        },
        true,
      )
    },
  })
  useIntervalWhileShown(`calendar/${calendarId}`, refresh, INTERVAL)
  useVisitorRefresh(isShown, refresh)

  return { calendarWrapper, entries, view, pickedDay, readId, readOn, refresh }
}
