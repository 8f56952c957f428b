import { zvHelper } from '@/shell/config'
import { pluginsOf } from './plugin'

const CANCELLED = 'OS-PLUG-BARC-0006'

/** Lets the user read a QR code with the camera, which asks for its permission itself. Gives nothing after a cancel. */
async function scan(): Promise<string | undefined> {
  try {
    return await pluginsOf(() => import('@capacitor/barcode-scanner'))(async (module) => {
      const { CapacitorBarcodeScanner, CapacitorBarcodeScannerTypeHint: Hint } = module
      const scanOrientation = module.CapacitorBarcodeScannerScanOrientation.LANDSCAPE
      return (await CapacitorBarcodeScanner.scanBarcode({ hint: Hint.QR_CODE, scanOrientation })).ScanResult
    })
  } catch (error) {
    if ((error as { code?: string }).code === CANCELLED) return undefined
    throw error
  }
}

/** Only devices have a scanner. */
export const qrScanner = { isAvailable: () => zvHelper.isNativeShellPresent(), scan }
