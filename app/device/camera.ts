import type { GalleryPhoto, Photo } from '@capacitor/camera'
import { zvHelper } from '@/shell/config'
import { pluginsOf } from './plugin'

export interface CameraOptions {
  from: 'CAMERA' | 'PHOTOS'
  front?: boolean
}
export interface DevicePicture {
  /** An address that the app can read. */
  uri: string
  format: string
}

const MOST_PICTURES = 20
const size = { quality: 75, width: 1536, height: 1536, correctOrientation: true }

const use = pluginsOf(() => import('@capacitor/camera'))

/** The plugin has no codes for what its user has decided, only these words. */
function explain(error: unknown) {
  const { message } = error as Error
  if (message === 'User cancelled photos app') return undefined
  if (message === 'User denied access to camera') throw Object.assign(error as Error, { code: 'PERMISSION_DENIED' })
  throw error
}

function pictureOf({ webPath, format }: Photo | GalleryPhoto): DevicePicture {
  if (!webPath) throw new Error('The camera gave no picture')
  return { uri: webPath, format }
}

/**
 * Pictures from the camera or the photo library, scaled down and upright; nothing when the user changes their mind. Fails
 * with the code "PERMISSION_DENIED" when the app may not.
 */
export const deviceCamera = {
  getPhoto: ({ from, front }: CameraOptions) =>
    use(async ({ Camera, CameraDirection, CameraResultType, CameraSource }) =>
      pictureOf(
        await Camera.getPhoto({
          ...size,
          source: from === 'CAMERA' ? CameraSource.Camera : CameraSource.Photos,
          direction: front ? CameraDirection.Front : CameraDirection.Rear,
          resultType: CameraResultType.Uri,
        }),
      ),
    ).catch(explain),
  pickImages: () =>
    use(async ({ Camera }) => (await Camera.pickImages({ ...size, limit: MOST_PICTURES })).photos.map(pictureOf)).catch(
      explain,
    ),
  /**
   * Android can end the app while its camera is open, and starts it anew with the photo. That waits until somebody listens,
   * to be called once.
   */
  async onLatePhoto(handler: (picture: DevicePicture) => void) {
    if (!zvHelper.isNativeShellPresent()) return
    const { App } = await import('@capacitor/app')
    await App.addListener('appRestoredResult', ({ pluginId, methodName, data }) => {
      if (pluginId === 'Camera' && methodName === 'getPhoto' && data) handler(pictureOf(data as Photo))
    })
  },
}
