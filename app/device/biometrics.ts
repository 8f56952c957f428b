import { Config } from '@/shell/config'
import { pluginsOf } from './plugin'

/** How the device knows its owner; only iOS tells which of both it is. */
export type BiometricKind = 'face' | 'finger' | 'any' | 'none'

interface Question {
  reason: string
  cancelText: string
  /** The device code will do, too; on iOS this names the button that leads there. */
  deviceCodeText?: string
}

const use = pluginsOf(() => import('@aparajita/capacitor-biometric-auth'))

/** What the user has set up on the device. */
async function kind(): Promise<BiometricKind> {
  try {
    return await use(async ({ BiometricAuth, BiometryType }) => {
      const { isAvailable, biometryType } = await BiometricAuth.checkBiometry()
      if (!isAvailable) return 'none'
      if (!Config.OS.isIOS) return 'any'
      return biometryType === BiometryType.faceId ? 'face' : biometryType === BiometryType.touchId ? 'finger' : 'any'
    })
  } catch {
    return 'none'
  }
}

/** Lets the device ask who is there. False when nobody was recognised, the user has cancelled or the device can't ask. */
async function recognise({ reason, cancelText, deviceCodeText }: Question) {
  const options = {
    // Android would show both, one below the other.
    ...(Config.OS.isIOS ? { reason } : { androidTitle: reason }),
    cancelTitle: cancelText,
    allowDeviceCredential: Boolean(deviceCodeText),
    iosFallbackTitle: deviceCodeText ?? '',
    androidConfirmationRequired: false,
  }
  try {
    await use(({ BiometricAuth }) => BiometricAuth.authenticate(options))
    return true
  } catch {
    return false
  }
}

export const biometrics = { kind, recognise }
