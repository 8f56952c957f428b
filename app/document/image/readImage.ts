import { ZvFileCacheService } from '../data/ZvFileCacheService'
import { ZvFileSystemService } from '../data/ZvFileSystemService'

/** Any picture that the app shows, as a data URL; it may be a file of this device. Nothing when there is none. */
export const readImage = async (url: string) =>
  ZvFileSystemService.toBase64(ZvFileCacheService.completeAbsoluteUrl(url))
