import { onScopeDispose, reactive, watch } from 'vue'
import { HelpCenterService } from '@/ui/help/HelpCenterService'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { closeNews, letNewsWait } from '@/ui/notices/toasts'
import { appEvents } from '@/shell/events'
import { useViewEvents } from '@/shell/useViewEvents'
import { BadgeCacheService } from '@/notification/badge/BadgeCacheService'
import { SideMenuService } from '@/ui/menu/SideMenuService'
import { openDialog } from '@/ui/modal/openDialog'
import { prepareNext } from './prepareNext'

/** In milliseconds, as below: of totals that come together the last one counts. */
const TOTALS_SETTLE = 100
const BELL_RINGS = 3000

function showMySpace() {
  SideMenuService.closeSideMenus()
  void openDialog(ZvModalService.showMySpace())
}

const fullTextSearch = () => openDialog(ZvModalService.showFullTextSearch())

/** What the frame of the signed-in app knows; its header shows it. */
export function useHomeController() {
  const home = reactive({
    badgeCountOfAllEntities: BadgeCacheService.getBadgeTotals()?.allBadgeCount,
    ringTheNotificationBell: false,
    showMySpace,
    fullTextSearch,
  })
  let settling: ReturnType<typeof setTimeout> | undefined
  let ringing: ReturnType<typeof setTimeout> | undefined

  /** The bell rings for what is new, not for what the app finds at its start, which comes in several steps. */
  let hasNews = false
  appEvents.use('badges:news', () => (hasNews = true))
  function setTotal(total: number) {
    if (hasNews && total > (home.badgeCountOfAllEntities ?? total)) {
      hasNews = false
      clearTimeout(ringing)
      home.ringTheNotificationBell = true
      ringing = setTimeout(() => (home.ringTheNotificationBell = false), BELL_RINGS)
    }
    home.badgeCountOfAllEntities = total
  }

  appEvents.use('badges:new-badges', ({ allBadgeCount }) => {
    clearTimeout(settling)
    settling = setTimeout(setTotal, TOTALS_SETTLE, allBadgeCount)
  })
  onScopeDispose(() => {
    clearTimeout(settling)
    clearTimeout(ringing)
  })
  useViewEvents({ entered: HelpCenterService.deactivateHelpCenter })
  SideMenuService.handleSideMenus()
  prepareNext()
  // The list tells what is new, also while it is open.
  const tellInList = (isOpen: boolean) => {
    letNewsWait(isOpen)
    closeNews()
  }
  watch(SideMenuService.isRightOpen, tellInList, { immediate: true })
  return home
}
