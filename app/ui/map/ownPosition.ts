import { shallowRef } from 'vue'
import { position, PositionError } from '@/device/position'
import { Config } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { newestOnly } from '@/shell/newestOnly'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { NotificationFactory } from '../modal/NotificationFactory'
import { reportFailure } from '../modal/reportFailure'
import type { MapPin } from './mapProvider'

export const OWN_POSITION = 'own-position'

/** Tells why there is no position, and what to allow for one. */
export function tellNoPosition(error: unknown) {
  if (!(error instanceof PositionError)) return reportFailure(error, 'Map: Error finding the position', { tell: true })
  const isRefused = error.code === 1
  const target = Config.IsBuildTargetBrowser ? 'webapp' : 'device'
  const body = isRefused ? (`no_geolocation_permission.${target}` as const) : 'geolocation_position_unavailable'
  const title = isRefused ? 'no_geolocation_permission' : 'geolocation_position_unavailable'
  void NotificationFactory.error(t(`common.notification.body.${body}`), t(`common.notification.title.${title}`))
}

/** Marks where the user is, when they ask for it. */
export function useOwnPosition() {
  const pin = shallowRef<MapPin>()
  const isLocating = shallowRef(false)

  /** Firefox never answers when its question was closed: whoever asks again gets the answer. */
  const find = newestOnly(position.find)

  /** Gives the pin; nothing when there is no position, which the user has been told then. */
  async function locate() {
    isLocating.value = true
    pin.value = undefined
    try {
      const found = await find()
      if (!found) return undefined
      const title = t('common.label.current_position')
      const { primaryColor: color = '#888888' } = TenantConfigurationService.getTenantProperties()
      pin.value = { ...found, id: OWN_POSITION, title, caption: title, color }
    } catch (error) {
      tellNoPosition(error)
    }
    isLocating.value = false
    return pin.value
  }
  return { pin, isLocating, locate }
}
