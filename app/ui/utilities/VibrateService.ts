import { haptics } from '@/device/haptics'
import { zvRemoteLogger } from '@/shell/remoteLogger'

/** Lets the user feel that something has begun. A device that can't doesn't keep anything from going on. */
function vibrateShort() {
  haptics.selection().catch((error) => zvRemoteLogger.error('VibrateService: Error', error))
}

export const VibrateService = { vibrateShort }
