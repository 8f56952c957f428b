import { embeddedImages } from '@/ui/html/embeddedImages'
import { ImageInMemoryCacheService } from '@/ui/image/ImageInMemoryCacheService'
import { whenSeen } from '@/ui/image/whenSeen'
import { findMarks } from './imageMarks'

function start() {
  embeddedImages.findMarks = findMarks
  embeddedImages.load = (image, url) => {
    whenSeen(image, () => {
      ImageInMemoryCacheService.cacheInMemory(url).then(
        (data) => (image.src = data ?? ''),
        () => (image.src = ''), // shows the picture's name in its place
      )
    })
  }
}

/** Lets shown texts find their pictures, and load them with the sign-in in the headers. */
export const textPictures = { start }
