import { zvHelper } from '@/shell/config'

export interface CameraOptions {
  from: 'CAMERA' | 'PHOTOS'
  front?: boolean
}
export interface DevicePicture {
  /** An address that the app can read. */
  uri: string
  format: string
}
interface Photo {
  webPath?: string
  format: string
}
interface CameraPlugin {
  getPhoto(options: object): Promise<Photo>
  pickImages(options: object): Promise<{ photos: Photo[] }>
}

const MOST_PICTURES = 20
const size = { quality: 75, width: 1536, height: 1536, correctOrientation: true }

let camera: CameraPlugin | undefined

/** The plugin answers to every name, "then" included, so no promise may resolve with it. */
async function ask<T>(work: (plugin: CameraPlugin) => Promise<T>) {
  if (!zvHelper.isNativeShellPresent()) throw new Error('Uploading not supported in browser')
  const { registerPlugin } = await import('@capacitor/core')
  camera ??= registerPlugin<CameraPlugin>('Camera')
  return work(camera)
}

function pictureOf({ webPath, format }: Photo): DevicePicture {
  if (!webPath) throw new Error('The camera gave no picture')
  return { uri: webPath, format }
}

/** Pictures from the camera or the photo library, scaled down and upright. Both fail when the user changes their mind. */
export const deviceCamera = {
  getPhoto: async ({ from, front }: CameraOptions) => {
    const direction = front ? 'FRONT' : 'REAR'
    const options = { ...size, source: from, direction, resultType: 'uri', saveToGallery: false }
    return pictureOf(await ask((plugin) => plugin.getPhoto(options)))
  },
  pickImages: async () =>
    (await ask((plugin) => plugin.pickImages({ ...size, limit: MOST_PICTURES }))).photos.map(pictureOf),
}
