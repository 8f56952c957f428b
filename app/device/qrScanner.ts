import { mayHavePlugin, withPlugin } from './plugin'

interface ScannerPlugin {
  scanBarcode(options: object): Promise<{ ScanResult: string }>
}

const NAME = 'CapacitorBarcodeScanner'
const [QR_CODE, BACK_CAMERA, LANDSCAPE] = [0, 1, 2]
const CANCELLED = 'OS-PLUG-BARC-0006'

/** Lets the user read a QR code with the camera, which asks for its permission itself. Gives nothing after a cancel. */
async function scan(): Promise<string | undefined> {
  const options = { hint: QR_CODE, cameraDirection: BACK_CAMERA, scanOrientation: LANDSCAPE, scanInstructions: '' }
  try {
    return await withPlugin(NAME, async (plugin: ScannerPlugin) => (await plugin.scanBarcode(options)).ScanResult)
  } catch (error) {
    if ((error as { code?: string }).code === CANCELLED) return undefined
    throw error
  }
}

export const qrScanner = { mayBeThere: () => mayHavePlugin(NAME), scan }
