import { fileAddress } from '@/device/fileAddress'
import { isBackendUrl } from '@/shell/config'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { UserService } from '@/shell/session/UserService'
import { singleFlight } from '@/shell/singleFlight'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvTaskPoolService } from '@/shell/update/ZvTaskPoolService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { keptPictures } from './keptPictures'
import { downloadImage } from './serverImage'

const MAX_IMAGES = 100
/** Every browser shows these files. Of others, such as those of some phones, only the server's copy can be shown. */
const DRAWN_EVERYWHERE = /^image\/(jpeg|png|gif|webp)$/

/** Data URLs, or those of files that were picked here, by address, in the order in which they came. */
const images = new Map<string, string>()

/** No record says whether somebody has a picture. What the server had none for isn't asked again at every start. */
const MISSING = 'missingPictures'
const ASKED_AGAIN_AFTER = 7 * 24 * 60 * 60 * 1000
/** When the server had no picture for an address. */
const missing = () => (zvStorage.p[MISSING] ?? {}) as Record<string, number>
const isNews = (time = 0) => time > Date.now() - ASKED_AGAIN_AFTER
const isMissing = (url: string) => isNews(missing()[url])

/** Finds the file in which a phone keeps a picture; gives nothing for those that it doesn't keep. */
type FindFile = (url: string) => Promise<string> | undefined
let findFile: FindFile = () => undefined

/** Only these addresses change when a picture comes to a record that had none. */
const hasMarker = (url: string) => /[?&]last_modified=\d/.test(url)

/** The picture as a data URL; nothing when the server has none. Rejects with the address when it can't be loaded. */
async function cacheInMemory(url: string): Promise<string | undefined> {
  return images.has(url) || isMissing(url) ? images.get(url) : loads.join(url)
}

const loads = singleFlight(async (isOver, url: string) => {
  const hasUser = UserService.signedIn()
  const isObsolete = () => hasUser && isOver()
  try {
    const download = () =>
      ZvTaskPoolService.runWithLowPrioWithoutSignInCheck('in_memory_image_download', async () => {
        // The token is gone: asking now would be taken for an expired session.
        if (isObsolete()) throw new Error('The user has signed out')
        const image = await downloadImage(url)
        if (image && !isObsolete()) keptPictures.keep(url, image)
        return image
      })
    const file = findFile(url)
    const find = () => keptPictures.find(url)?.then((kept) => kept ?? download()) ?? download()
    const image = await (file ? addressOf(file).catch(find) : find()) // the phone can be full
    if (!isObsolete()) hold(url, image)
    return image
  } catch (error) {
    throw new Error(url, { cause: error })
  }
})

const addressOf = (file: Promise<string>) =>
  file.then(fileAddress.completeUrl, (error) => {
    if (!ServerErrorService.notFound(error)) throw error
    return undefined
  })

function hold(url: string, image: string | undefined) {
  if (!image) {
    if (hasMarker(url)) noteMissing(url)
    return
  }
  images.set(url, image)
  if (images.size > MAX_IMAGES) drop(images.keys().next().value!)
}

function noteMissing(url: string) {
  const known = Object.entries(missing()).filter(([, time]) => isNews(time))
  zvStorage.set(MISSING, { ...Object.fromEntries(known), [url]: Date.now() })
}

function drop(url: string) {
  URL.revokeObjectURL(images.get(url)!)
  images.delete(url)
}

/** The user has just uploaded the picture: nobody waits until it has come back over the line. */
function holdFile(url: string, file: Blob) {
  if (isBackendUrl(url) && !images.has(url) && DRAWN_EVERYWHERE.test(file.type)) hold(url, URL.createObjectURL(file))
}

/** Lets go of the pictures whose addresses begin so. */
function forget(beginning: string) {
  for (const url of images.keys()) if (url.startsWith(beginning)) drop(url)
  const others = Object.entries(missing()).filter(([url]) => !url.startsWith(beginning))
  if (MISSING in zvStorage.p) zvStorage.set(MISSING, others.length ? Object.fromEntries(others) : undefined)
  keptPictures.forget(beginning)
}

function clear() {
  forget('')
  loads.forget()
}

/** Pictures of the back end, each loaded once and shared by all who show it. */
export const ImageInMemoryCacheService = {
  start: () => ZvUpdateService.onSignInAndSignOut('image-in-memory-cache', undefined, clear),
  /** For phones: pictures that lie there as files are shown from there. */
  findFilesBy: (find: FindFile) => void (findFile = find),
  cacheInMemory,
  holdFile,
  forget,
  clear,
  isInMemoryCache: (url: string) => images.has(url) || isMissing(url) || loads.isRunning(url),
}
