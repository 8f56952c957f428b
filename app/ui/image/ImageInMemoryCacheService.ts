import { UserService } from '@/shell/session/UserService'
import { ZvTaskPoolService } from '@/shell/update/ZvTaskPoolService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { downloadImage } from './serverImage'

const MAX_IMAGES = 100

/** Data URLs by address, in the order in which they came. */
const images = new Map<string, string>()
/** Addresses without a picture. They take no room, so they drive out no picture. */
const missing = new Set<string>()
const loading = new Map<string, Promise<string | undefined>>()

/** Only these addresses change when a picture comes to a record that had none. */
const hasMarker = (url: string) => /[?&]last_modified=\d/.test(url)

/** The picture as a data URL; nothing when the server has none. Rejects with the address when it can't be loaded. */
async function cacheInMemory(url: string): Promise<string | undefined> {
  if (images.has(url) || missing.has(url)) return images.get(url)
  const running = loading.get(url)
  if (running) return running
  const started = load(url)
  loading.set(url, started)
  const release = () => loading.get(url) === started && loading.delete(url)
  started.then(release, release)
  return started
}

async function load(url: string) {
  const session = UserService.getSession()
  const hasUser = UserService.signedIn()
  const isObsolete = () => hasUser && session !== UserService.getSession()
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
}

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
  loading.clear()
}

/** Pictures of the back end, each loaded once and shared by all who show it. */
export const ImageInMemoryCacheService = {
  start: () => ZvUpdateService.onSignInAndSignOut('image-in-memory-cache', undefined, clear),
  cacheInMemory,
  isInMemoryCache: (url: string) => images.has(url) || missing.has(url) || loading.has(url),
}
