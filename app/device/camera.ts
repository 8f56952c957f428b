import { zvHelper } from '../shell/config'

export interface CameraOptions {
  from: 'CAMERA' | 'PHOTOS'
  front?: boolean
  /** Lets the user cut the picture to size right away; on Android nothing offers it. */
  allowEditing?: boolean
}
interface CameraPlugin {
  getPhoto(options: object): Promise<{ webPath?: string; format: string }>
}

let camera: CameraPlugin | undefined

/** Takes or chooses a picture; resolves with an address that the app can read. Fails when the user changes their mind. */
async function getPhoto({ from, front, allowEditing = false }: CameraOptions) {
  if (!zvHelper.isNativeShellPresent()) throw new Error('Uploading not supported in browser')
  const { registerPlugin } = await import('@capacitor/core')
  camera ??= registerPlugin<CameraPlugin>('Camera')
  const { webPath, format } = await camera.getPhoto({
    source: from,
    direction: front ? 'FRONT' : 'REAR',
    allowEditing,
    resultType: 'uri',
    quality: 75,
    width: 1536,
    height: 1536,
    correctOrientation: true,
    saveToGallery: false,
  })
  if (!webPath) throw new Error('The camera gave no picture')
  return { uri: webPath, format }
}

export const deviceCamera = { getPhoto }
