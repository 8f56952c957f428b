import { embeddedImages } from '@/ui/html/embeddedImages'
import { loadSteadily } from '@/ui/image/loadSteadily'
import { whenSeen } from '@/ui/image/whenSeen'
import { findMarks } from './imageMarks'

function start() {
  embeddedImages.findMarks = findMarks
  embeddedImages.load = (image, url) => {
    let stop: () => void = whenSeen(image, () => {
      stop = loadSteadily(url, (data) => data && (image.src = data))
    })
    return () => stop()
  }
}

/** Lets shown texts find their pictures, and load them with the sign-in in the headers. */
export const textPictures = { start }
