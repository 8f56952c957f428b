import { Config } from '@/shell/config'
import { withPlugin } from './plugin'

interface BiometricPlugin {
  checkBiometry(): Promise<{ isAvailable: boolean; biometryType: number }>
  internalAuthenticate(options: object): Promise<void>
}
/** How the device knows its owner; only iOS tells which of both it is. */
export type BiometricKind = 'face' | 'finger' | 'any' | 'none'

interface Question {
  reason: string
  cancelText: string
  /** The device code will do, too; on iOS this names the button that leads there. */
  deviceCodeText?: string
}

const [TOUCH_ID, FACE_ID] = [1, 2]

const use = <Result>(work: (plugin: BiometricPlugin) => Promise<Result>) => withPlugin('BiometricAuthNative', work)

/** What the user has set up on the device. */
async function kind(): Promise<BiometricKind> {
  try {
    const { isAvailable, biometryType } = await use((plugin) => plugin.checkBiometry())
    if (!isAvailable) return 'none'
    if (!Config.OS.isIOS) return 'any'
    return biometryType === FACE_ID ? 'face' : biometryType === TOUCH_ID ? 'finger' : 'any'
  } catch {
    return 'none'
  }
}

/** Lets the device ask who is there. False when nobody was recognised, the user has cancelled or the device can't ask. */
async function recognise({ reason, cancelText, deviceCodeText }: Question) {
  const options = {
    reason,
    androidTitle: reason,
    cancelTitle: cancelText,
    allowDeviceCredential: Boolean(deviceCodeText),
    iosFallbackTitle: deviceCodeText ?? '',
    androidConfirmationRequired: false,
  }
  try {
    await use((plugin) => plugin.internalAuthenticate(options))
    return true
  } catch {
    return false
  }
}

export const biometrics = { kind, recognise }
