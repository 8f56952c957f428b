import { shallowRef, watch } from 'vue'
import { readAppearance, type Appearance } from '@/account/appearance/appearance'
import { appEvents } from '@/shell/events'
import { newestOnly } from '@/shell/newestOnly'
import { zvStorage } from '@/shell/storage/zvStorage'
import { isInUse } from '@/tenant/inUse'
import { useTenant } from '@/tenant/tenantRecord'

/** The device's own store answers too late for the first screen: there the last answer counts. */
const KEY = 'dashboardAppearance'

/** What the user has chosen to see here on this device; absent for a moment at the very first time. */
export function useAppearance() {
  const appearance = shallowRef(zvStorage.p[KEY] as Appearance | undefined)
  const read = newestOnly(readAppearance)
  async function refresh() {
    const chosen = await read()
    if (!chosen) return
    if (!isInUse('channels')) chosen.showArticles = chosen.showChannels = false
    appearance.value = chosen
    zvStorage.set(KEY, chosen)
  }
  watch(useTenant(), refresh, { immediate: true })
  appEvents.use('dashboard:settings_changed', () => void refresh())
  return appearance
}
