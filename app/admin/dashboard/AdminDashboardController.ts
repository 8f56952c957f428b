/*
 * Gathers what the admin dashboard shows: the usage figures of the last 30 days and the app
 * administrators. Both loaders run side by side in one shared flight, started on entering the
 * view, by the refresh and after an invitation or a visit to a profile. They write into shallow
 * refs that the returned reactive object unwraps, so the view replaces whole values and does not
 * track changes inside them.
 */
import { reactive, ref, shallowRef } from 'vue'
import { AppInvitationService } from '@/account/invitation/AppInvitationService'
import type { Id } from '@/shell/records'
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

  async function loadFigures() {
    errorGettingStatistic.value = false
    try {
      figures.value = await AppAdminStatisticService.getStatisticForNumberOfDays(PERIOD_DAYS)
    } catch (error) {
      // With figures from an earlier load still on screen, a failed refresh leaves them there and
      // the flag stays false; it turns true just when there is nothing to show.
      errorGettingStatistic.value = !figures.value
      reportFailure(error, 'AppAdminDashboardController: Error getting statistic')
    }
  }

  async function loadAdministrators() {
    try {
      adminUsers.value = (await UserSearchService.serverAdvancedSearch({ role: 'ADMIN' })).allUsersFromServer
    } catch (error) {
      reportFailure(error, 'AppAdminDashboardController: Error loading app admin users')
    }
  }

  // Each loader catches its own failed request, so a broken statistic does not keep the
  // administrators from appearing, nor the other way round.
  const loads = singleFlight(() => Promise.all([loadFigures(), loadAdministrators()]))
  /** Whoever gives or takes a role looks here whether it has worked. */
  const loadAnew = () => void loads.joinNext()
  useViewEvents({ entered: () => void loads.join() })
  useRefreshWhileShown('admin-dashboard', () => void loads.join())

  return reactive({
    figures,
    errorGettingStatistic,
    adminUsers,
    inviteUser: () => void AppInvitationService.inviteUser().then(loadAnew, () => undefined), // the user has been told
    openUserProfileModal: (userId: Id) => void openProfile(userId).then(loadAnew),
  })
}
