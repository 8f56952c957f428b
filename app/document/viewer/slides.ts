import type PhotoSwipe from 'photoswipe'
import { t } from '@/shell/languages/texts'
import { nameOfPicture } from '../data/pictureName'
import type { Slide } from './FullscreenService'

export async function addressesOf({ src = '', absoluteUrl = src, load }: Slide) {
  return load ? load() : { src, absoluteUrl }
}

const thumbnailOf = ({ thumbnail }: Slide) => (typeof thumbnail === 'function' ? thumbnail() : thumbnail) ?? undefined
const imageIn = (element?: HTMLElement) => element?.querySelector('img') ?? undefined

/** Gives the viewer each picture when it is needed, and the place on the page from which it grows. */
export function connectSlides(viewer: PhotoSwipe, slides: Slide[]) {
  viewer.addFilter('itemData', (data, index) => {
    const { msrc = imageIn(thumbnailOf(slides[index]!))?.src } = slides[index]!
    const alt = nameOfPicture(slides[index]!) ?? t('common.label.image')
    return { ...data, type: 'image', alt, msrc, thumbCropped: true }
  })
  viewer.addFilter('thumbEl', (_element, _data, index) => {
    const thumbnail = thumbnailOf(slides[index]!)
    return (imageIn(thumbnail) ?? thumbnail)!
  })
  // Whoever comes back to a picture that had only its small copy gets the large one.
  viewer.on('contentActivate', ({ content: { element, data } }) => {
    if (data.src && element?.getAttribute('src') === data.msrc) element?.setAttribute('src', data.src)
  })
  viewer.on('contentLoadImage', (event) => {
    const { content, isLazy } = event
    const picture = content.element as HTMLImageElement
    const { msrc } = content.data
    picture.addEventListener('load', () => picture.classList.add('is-loaded'))
    // Without a line people can read what is there already.
    picture.addEventListener('error', (failure) => {
      if (!msrc || picture.getAttribute('src') === msrc) return
      failure.stopImmediatePropagation()
      picture.src = msrc
    })
    if (content.data.src) return
    event.preventDefault()
    addressesOf(slides[content.index]!).then(
      ({ src }) => {
        content.data.src = src
        content.loadImage(isLazy)
      },
      () => content.onError(),
    )
  })
}
