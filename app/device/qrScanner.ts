import { zvHelper } from '@/shell/config'
import { pluginsOf } from './plugin'

const CANCELLED = 'OS-PLUG-BARC-0006'
const REFUSED = 'OS-PLUG-BARC-0007'

/**
 * Lets the user read a QR code with the camera, which asks for its permission itself. Gives nothing after a cancel; fails with
 * the code "PERMISSION_DENIED" when the app may not.
 */
async function scan(): Promise<string | undefined> {
  try {
    return await pluginsOf(() => import('@capacitor/barcode-scanner'))(async (module) => {
      const { CapacitorBarcodeScanner, CapacitorBarcodeScannerTypeHint: Hint } = module
      const scanOrientation = module.CapacitorBarcodeScannerScanOrientation.LANDSCAPE
      return (await CapacitorBarcodeScanner.scanBarcode({ hint: Hint.QR_CODE, scanOrientation })).ScanResult
    })
  } catch (error) {
    const { code } = error as { code?: string }
    if (code === CANCELLED) return undefined
    if (code === REFUSED) throw Object.assign(error as Error, { code: 'PERMISSION_DENIED' })
    throw error
  }
}

/** Only devices have a scanner. */
export const qrScanner = { isAvailable: () => zvHelper.isNativeShellPresent(), scan }
