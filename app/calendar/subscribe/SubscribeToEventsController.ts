import { computed, reactive, shallowRef } from 'vue'
import { BASE_CONFIG, BaseUrl } from '@/shell/config'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { UserCacheService } from '@/user/data/UserCacheService'
import type { CalendarFeed } from '@/user/data/UserDataService'

type Choice = Pick<CalendarFeed, 'companyEnabled' | 'groupEnabled'>

/** What visitors subscribe to; it is in German whatever the app's language. */
function publicAddress() {
  const { serverAppKey, serverTenantKey } = BASE_CONFIG.settings
  const keys = `appkey/${encodeURIComponent(serverAppKey)}/tenantkey/${encodeURIComponent(serverTenantKey ?? '')}`
  // The address is a whole one, since calendar programs know nothing of this page.
  return new URL(`${BaseUrl.content}calendar/public/ical/${keys}/all.ics?language=de`, location.href).href
}

/** The address that calendar programs read, and what it carries. */
export function useSubscribeToEventsController(isPublic: boolean) {
  const url = shallowRef(isPublic ? publicAddress() : undefined)
  const hasFailed = shallowRef(false)
  const saved = shallowRef<Choice>()
  const chosen = reactive<Choice>({ companyEnabled: false, groupEnabled: false })
  const isChanged = computed(
    () =>
      saved.value !== undefined &&
      (saved.value.companyEnabled !== chosen.companyEnabled || saved.value.groupEnabled !== chosen.groupEnabled),
  )

  function take({ url: address, companyEnabled, groupEnabled }: CalendarFeed) {
    url.value = address
    saved.value = { companyEnabled, groupEnabled }
    Object.assign(chosen, saved.value)
    hasFailed.value = false
  }

  /** Waits for the address; tells whether it has come. */
  async function attempt(feed: Promise<CalendarFeed>, failure: string) {
    try {
      take(await feed)
      return true
    } catch (error) {
      hasFailed.value = true
      reportFailure(error, `SubscribeToEventsController: Error ${failure} calendar feed`, { tell: true })
      return false
    }
  }

  const write = ({ groupEnabled, companyEnabled }: Choice, reset: boolean) =>
    UserCacheService.setUserCalendarFeed(groupEnabled, companyEnabled, reset)

  /** Loads the address. Who has none yet gets one with everything. */
  const read = () =>
    UserCacheService.getUserCalendarFeed().catch((error) => {
      if (!ServerErrorService.conflict(error)) throw error
      return write({ groupEnabled: true, companyEnabled: true }, true)
    })
  if (!isPublic) void attempt(read(), 'getting')

  async function change(choice: Choice, reset: boolean) {
    if (await withSpinner(() => attempt(write(choice, reset), 'setting')))
      NotificationFactory.success(t('common.notification.save_success'))
  }

  /** Makes a new address, once the user has confirmed it: the old one leads nowhere from then on. */
  async function reset() {
    const isWanted = await ZvPopupService.confirm(
      t('subscribe_to_events.popup.title.invalidate_old_calendar_feed'),
      t('subscribe_to_events.popup.body.invalidate_old_calendar_feed'),
      t('common.button.yes_invalidate'),
    )
    if (isWanted && saved.value) await change(saved.value, true)
  }

  return reactive({
    url,
    /** There is no address, and none is on its way. */
    hasFailed: computed(() => hasFailed.value && !url.value),
    chosen,
    isKnown: computed(() => saved.value !== undefined),
    isChanged,
    save: () => change(chosen, false),
    undo: () => Object.assign(chosen, saved.value),
    reset,
  })
}
