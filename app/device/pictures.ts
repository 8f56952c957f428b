import { Config, zvHelper } from '@/shell/config'

interface Album {
  identifier: string
  name: string
}
interface MediaPlugin {
  savePhoto(options: { path: string; albumIdentifier?: string }): Promise<unknown>
  getAlbums(): Promise<{ albums: Album[] }>
  createAlbum(options: { name: string }): Promise<void>
}

let media: MediaPlugin | undefined

/** Puts a picture, given as a data URL, into the device's photo gallery; fails when the app may not. */
async function saveToGallery(dataUrl: string, albumName: string) {
  if (!zvHelper.isNativeShellPresent()) throw new Error('A browser has no photo gallery')
  const { registerPlugin } = await import('@capacitor/core')
  media ??= registerPlugin<MediaPlugin>('Media')
  const albumIdentifier = Config.OS.isAndroid ? await albumOf(media, albumName) : undefined
  await media.savePhoto({ path: dataUrl, albumIdentifier })
}

/** Android only takes pictures into an album. */
async function albumOf(plugin: MediaPlugin, name: string) {
  const find = async () => (await plugin.getAlbums()).albums.find((album) => album.name === name)?.identifier
  const existing = await find()
  if (existing) return existing
  await plugin.createAlbum({ name })
  return find()
}

/** Hands a picture, given as a data URL, to another app that the user chooses. */
async function share(dataUrl: string, filename: string) {
  const [{ Directory, Filesystem }, { Share }] = await Promise.all([
    import('@capacitor/filesystem'),
    import('@capacitor/share'),
  ])
  const data = dataUrl.slice(dataUrl.indexOf(',') + 1)
  const { uri } = await Filesystem.writeFile({ path: filename, data, directory: Directory.Cache })
  await Share.share({ files: [uri] })
}

export const pictures = { saveToGallery, share }
