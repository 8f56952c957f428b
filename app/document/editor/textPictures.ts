import { embeddedImages } from '@/ui/html/embeddedImages'
import { loadSteadily } from '@/ui/image/loadSteadily'
import { whenSeen } from '@/ui/image/whenSeen'
import { findMarks } from './imageMarks'

function start() {
  embeddedImages.findMarks = findMarks
  embeddedImages.load = (image, url) => {
    let stop: () => void = whenSeen(image, () => {
      stop = loadSteadily(url, (data) => (image.src = data ?? '')) // without one it shows the picture's name in its place
    })
    return () => stop()
  }
}

/** Lets shown texts find their pictures, and load them with the sign-in in the headers. */
export const textPictures = { start }
