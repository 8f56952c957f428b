import { embeddedImages } from '@/ui/html/embeddedImages'
import { loadSteadily } from '@/ui/image/loadSteadily'
import { whenSeen } from '@/ui/image/whenSeen'
import { findMarks } from './imageMarks'

/** Puts a picture into its place. In Safari whoever reads on below it in a dialog would be moved by its height. */
async function show(image: HTMLImageElement, data: string) {
  const picture = new Image()
  picture.src = data
  await picture.decode().catch(() => undefined) // until it is read it has no height, and a page that shrinks scrolls back
  const box = CSS.supports('overflow-anchor', 'auto') ? undefined : image.closest('.zv-dialog__content')
  const { bottom } = image.getBoundingClientRect()
  image.src = data
  if (box && bottom <= box.getBoundingClientRect().top) box.scrollTop += image.getBoundingClientRect().bottom - bottom
}

function start() {
  embeddedImages.findMarks = findMarks
  embeddedImages.load = (image, url) => {
    let stop: () => void = whenSeen(image, () => {
      stop = loadSteadily(url, (data) => data && void show(image, data))
    })
    return () => stop()
  }
}

/** Lets shown texts find their pictures, and load them with the sign-in in the headers. */
export const textPictures = { start }
