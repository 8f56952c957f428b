import { reactive, ref, shallowRef } from 'vue'
import { AppInvitationService } from '@/account/invitation/AppInvitationService'
import { singleFlight } from '@/shell/singleFlight'
import { useRefreshWhileShown } from '@/shell/update/refreshWhileShown'
import { useViewEvents } from '@/shell/useViewEvents'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { UserWrapper } from '@/user/data/User'
import { openProfile } from '@/user/openProfile'
import { UserSearchService } from '@/user/search/UserSearchService'
import { AppAdminStatisticService, type StatisticOverview } from '../statistics/AppAdminStatisticService'

const PERIOD_DAYS = 30

export function useAdminDashboardController() {
  const figures = shallowRef<StatisticOverview>()
  const errorGettingStatistic = ref(false)
  const adminUsers = shallowRef<UserWrapper[]>([])

  const loadFigures = singleFlight(async () => {
    errorGettingStatistic.value = false
    try {
      figures.value = await AppAdminStatisticService.getStatisticForNumberOfDays(PERIOD_DAYS)
    } catch (error) {
      errorGettingStatistic.value = true
      reportFailure(error, 'AppAdminDashboardController: Error getting statistic')
    }
  })

  async function loadAdministrators() {
    try {
      adminUsers.value = (await UserSearchService.serverAdvancedSearch({ role: 'ADMIN' })).allUsersFromServer
    } catch (error) {
      reportFailure(error, 'AppAdminDashboardController: Error loading app admin users')
    }
  }

  function loadWhatIsMissing() {
    if (!figures.value) void loadFigures.join()
    if (!adminUsers.value.length) void loadAdministrators()
  }
  useViewEvents({ entered: loadWhatIsMissing })
  useRefreshWhileShown('admin-dashboard', loadWhatIsMissing)

  return reactive({
    figures,
    errorGettingStatistic,
    adminUsers,
    inviteUser: () => void AppInvitationService.inviteUser().catch(() => undefined), // the user has been told
    openUserProfileModal: openProfile,
  })
}
