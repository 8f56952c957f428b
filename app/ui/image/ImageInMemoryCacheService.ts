import { isBackendUrl } from '@/shell/config'
import { UserService } from '@/shell/session/UserService'
import { singleFlight } from '@/shell/singleFlight'
import { ZvTaskPoolService } from '@/shell/update/ZvTaskPoolService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { downloadImage } from './serverImage'

const MAX_IMAGES = 100
/** Every browser shows these files. Of others, such as those of some phones, only the server's copy can be shown. */
const DRAWN_EVERYWHERE = /^image\/(jpeg|png|gif|webp)$/

/** Data URLs, or those of files that were picked here, by address, in the order in which they came. */
const images = new Map<string, string>()
/** Addresses without a picture. They take no room, so they drive out no picture. */
const missing = new Set<string>()

/** Only these addresses change when a picture comes to a record that had none. */
const hasMarker = (url: string) => /[?&]last_modified=\d/.test(url)

/** The picture as a data URL; nothing when the server has none. Rejects with the address when it can't be loaded. */
async function cacheInMemory(url: string): Promise<string | undefined> {
  return images.has(url) || missing.has(url) ? images.get(url) : loads.join(url)
}

const loads = singleFlight(async (isOver, url: string) => {
  const hasUser = UserService.signedIn()
  const isObsolete = () => hasUser && isOver()
  try {
    const image = await ZvTaskPoolService.runWithLowPrioWithoutSignInCheck('in_memory_image_download', async () => {
      // The token is gone: asking now would be taken for an expired session.
      if (isObsolete()) throw new Error('The user has signed out')
      return downloadImage(url)
    })
    if (!isObsolete()) hold(url, image)
    return image
  } catch (error) {
    throw new Error(url, { cause: error })
  }
})

function hold(url: string, image: string | undefined) {
  if (!image) {
    if (hasMarker(url)) missing.add(url)
    return
  }
  images.set(url, image)
  if (images.size > MAX_IMAGES) drop(images.keys().next().value!)
}

function drop(url: string) {
  URL.revokeObjectURL(images.get(url)!)
  images.delete(url)
}

/** The user has just uploaded the picture: nobody waits until it has come back over the line. */
function holdFile(url: string, file: Blob) {
  if (isBackendUrl(url) && !images.has(url) && DRAWN_EVERYWHERE.test(file.type)) hold(url, URL.createObjectURL(file))
}

function clear() {
  for (const url of images.keys()) drop(url)
  missing.clear()
  loads.forget()
}

/** Pictures of the back end, each loaded once and shared by all who show it. */
export const ImageInMemoryCacheService = {
  start: () => ZvUpdateService.onSignInAndSignOut('image-in-memory-cache', undefined, clear),
  cacheInMemory,
  holdFile,
  isInMemoryCache: (url: string) => images.has(url) || missing.has(url) || loads.isRunning(url),
}
