import { mergeRecords } from '@/tenant/mergeChanges'
import { changesOf } from '@/tenant/tenantChanges'
import type { TenantProperties } from '@/tenant/TenantProperties'

const COLOR_LISTS = ['backgroundColorScheme', 'backgroundColorSchemeLight'] as const

/**
 * The newest settings with what an administrator has changed. Others are chosen as a whole; of the screen lock each part
 * counts, and of the background colours each place.
 */
export function mergeSettings(before: TenantProperties, edited: TenantProperties, newest: TenantProperties) {
  const changes = changesOf(before, edited)
  const lockOf = ({ biometricLock }: TenantProperties) => ({ biometricLock })
  if (changes.biometricLock) Object.assign(changes, mergeRecords(lockOf(before), lockOf(edited), lockOf(newest)))
  for (const name of COLOR_LISTS) {
    const own = changes[name]
    if (!own) continue
    const [old = [], now = []] = [before[name], newest[name]]
    const colorAt = (place: number) => ((own[place] || '') === (old[place] || '') ? now : own)[place] || ''
    changes[name] = Array.from({ length: Math.max(own.length, now.length) }, (_, place) => colorAt(place))
  }
  return { ...newest, ...changes }
}
