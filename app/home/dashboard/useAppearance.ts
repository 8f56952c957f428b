import { shallowRef, watch } from 'vue'
import { readAppearance, type Appearance } from '@/account/appearance/appearance'
import { appEvents } from '@/shell/events'
import { newestOnly } from '@/shell/newestOnly'
import { useTenant } from '@/tenant/tenantRecord'

/** What the user has chosen to see here on this device; absent for the moment in which it is read. */
export function useAppearance() {
  const appearance = shallowRef<Appearance>()
  const read = newestOnly(readAppearance)
  const refresh = async () => void (appearance.value = (await read()) ?? appearance.value)
  watch(useTenant(), refresh, { immediate: true })
  appEvents.use('dashboard:settings_changed', () => void refresh())
  return appearance
}
