import { ZvLocalSettings } from '@/shell/storage/ZvLocalSettings'
import { zvStorage } from '@/shell/storage/zvStorage'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'

const FOUR_HOURS = 14_400

/** The lock has to decide before the next frame, so it reads the stored map itself. */
const stored = () =>
  zvStorage.p as { screenLockEnabled?: boolean; screenLockDuration?: unknown; screenLockLastCheckTimestamp?: number }

/** What the organisation lays down; most leave it to their users. */
const rules = () => TenantConfigurationService.getTenantProperties().biometricLock

export const isMandatory = () => Boolean(rules()?.mandatoryEnabled)
export const isOn = () => isMandatory() || (stored().screenLockEnabled ?? Boolean(rules()))

/** For how many seconds the user may let the app stay open while away. */
export const longestDuration = () => rules()?.mandatoryAfter ?? FOUR_HOURS

export const duration = () => Number.parseInt(String(stored().screenLockDuration), 10) || 0

/** Whether it is time to ask who is there. A clock that was turned back opens nothing. */
export function isDue() {
  const since = stored().screenLockLastCheckTimestamp
  if (!isOn()) return false
  if (isMandatory() || !since) return true
  const allowed = Math.min(duration(), longestDuration())
  const away = (Date.now() - since) / 1000
  return !allowed || away > allowed || away < 0
}

/** Brings back what the browser has lost from its first storage. */
export const restore = () =>
  Promise.all([
    ZvLocalSettings.getScreenLockEnabled(),
    ZvLocalSettings.getScreenLockDuration(),
    ZvLocalSettings.getScreenLockLastCheckTimestamp(),
  ])

/** The code of the device opens the app, too. */
export const allowsDeviceCode = () => rules()?.backupWithCodeEnabled ?? true
/** The user was there until now. */
export const noteTime = () => ZvLocalSettings.setScreenLockLastCheckTimestamp(Date.now())
/** Until somebody was recognised no restart of the app gets past the lock. */
export const forgetTime = () => ZvLocalSettings.setScreenLockLastCheckTimestamp(undefined)
