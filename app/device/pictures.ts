import type { MediaPlugin } from '@capacitor-community/media'
import { Config } from '@/shell/config'
import { pluginsOf } from './plugin'

/** Puts a picture, given as a data URL, into the device's photo gallery; fails when the app may not. */
const saveToGallery = (dataUrl: string, albumName: string) =>
  pluginsOf(() => import('@capacitor-community/media'))(async ({ Media }) => {
    const albumIdentifier = Config.OS.isAndroid ? await albumOf(Media, albumName) : undefined
    await Media.savePhoto({ path: dataUrl, albumIdentifier })
  })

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
