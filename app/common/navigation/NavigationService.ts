import { router } from '../../shell/router'

/** Goes to a state without leaving an entry in the browser's own history. */
function navigate(stateName: string, params: Record<string, string> = {}) {
  return router.replace({ name: stateName, params })
}

export const NavigationService = {
  navigate,
  navigateToHome: () => void navigate('home.main.dashboard'),
  navigateToChannel: (channelId: string) => void navigate('home.main.content', { channelId }),
  navigateToMyDocuments: () => void navigate('home.main.my-documents'),
  navigateToCalendar: (calendarId: string, entryId?: string) =>
    void router.replace({ name: 'home.main.calendar', params: { calendarId }, query: { entryId } }),
}
