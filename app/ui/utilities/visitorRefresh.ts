import { watch } from 'vue'
import { UserService } from '@/shell/session/UserService'
import { lifecycle } from '@/shell/update/lifecycle'
import { useDeviceTime } from './ageText'

/** Nobody tells visitors of changes: their screen asks each minute, and at once when somebody is back in the tab. */
export const useVisitorRefresh = (isShown: () => boolean, refresh: () => unknown) =>
  watch(useDeviceTime(), () => {
    if (!UserService.signedIn() && isShown() && !document.hidden && lifecycle.isOnline()) void refresh()
  })
