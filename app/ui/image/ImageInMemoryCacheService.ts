import { UserService } from '@/shell/session/UserService'
import { singleFlight } from '@/shell/singleFlight'
import { ZvTaskPoolService } from '@/shell/update/ZvTaskPoolService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { downloadImage } from './serverImage'

const MAX_IMAGES = 100

/** Data URLs by address, in the order in which they came. */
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
  if (images.size > MAX_IMAGES) images.delete(images.keys().next().value!)
}

function clear() {
  images.clear()
  missing.clear()
  loads.forget()
}

/** Pictures of the back end, each loaded once and shared by all who show it. */
export const ImageInMemoryCacheService = {
  start: () => ZvUpdateService.onSignInAndSignOut('image-in-memory-cache', undefined, clear),
  cacheInMemory,
  isInMemoryCache: (url: string) => images.has(url) || missing.has(url) || loads.isRunning(url),
}
