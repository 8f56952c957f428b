import {
  mdiChevronLeft,
  mdiClose,
  mdiMagnifyMinusOutline,
  mdiShareVariantOutline,
  mdiTrayArrowDown,
} from '@quasar/extras/mdi-v7'
import PhotoSwipe, { type SlideData, type UIElementData } from 'photoswipe'
import 'photoswipe/style.css'
import { statusBar } from '@/device/statusBar'
import { Config, zvHelper } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { offerPicture, savePicture, shareImage } from '../image/pictureActions'
import { transitionDuration } from '@/ui/modal/dialogFrame'
import { isOnTop, openLayer } from '@/ui/modal/layers'
import { appEvents } from '@/shell/events'
import { captionFor } from './caption'
import type { Slide } from './FullscreenService'
import { addressesOf, connectSlides } from './slides'

let viewer: PhotoSwipe | undefined

/** Opens the viewer, unless it is there already. */
export function openViewer(slides: Slide[], index: number) {
  if (viewer) return
  try {
    open(new PhotoSwipe(optionsFor(slides, index)), slides)
  } catch (error) {
    viewer = undefined
    throw error
  }
}

/** The app's own icons, with room around them. */
const icon = (path: string, more = '') =>
  `<svg class="pswp__icn" aria-hidden="true" viewBox="-8 -8 40 40"><path d="${path}"/>${more}</svg>`
/** Makes the minus a plus; the viewer hides it in a picture that is zoomed in. */
const UPRIGHT = '<path class="pswp__zoom-icn-bar-v" d="M9 7h1v5H9z"/>'

const optionsFor = (slides: Slide[], index: number) => ({
  dataSource: slides as SlideData[],
  index,
  bgOpacity: 1,
  showAnimationDuration: transitionDuration(),
  hideAnimationDuration: transitionDuration(), // until it has closed, the next picture takes no press
  maxZoomLevel: 3,
  loop: false,
  escKey: false,
  trapFocus: false, // it would also take the keyboard from dialogs over it: `keepKeyboard`
  preload: [3, 3] as [number, number],
  arrowPrev: Config.IsBuildTargetBrowser,
  arrowNext: Config.IsBuildTargetBrowser,
  closeSVG: icon(mdiClose),
  zoomSVG: icon(mdiMagnifyMinusOutline, UPRIGHT),
  arrowPrevSVG: icon(mdiChevronLeft),
  arrowNextSVG: icon(mdiChevronLeft), // the viewer mirrors it
  closeTitle: t('common.button.close'),
  arrowPrevTitle: t('common.button.back'),
  arrowNextTitle: t('common.button.next'),
  errorMsg: t('common.label.loading_error'),
})

/** Whether something belongs to a dialog or message that has opened over the viewer. */
const isOver = ({ element }: PhotoSwipe, other: Element | null) =>
  Boolean(element && other && element.compareDocumentPosition(other) === Node.DOCUMENT_POSITION_FOLLOWING)

/** Keeps the keyboard in the viewer: the page below is out of reach. */
function keepKeyboard(created: PhotoSwipe) {
  const { element, events } = created
  // A dialog below would take the focus back, one above shall.
  events.add(element!, 'focusin', (event) => isOnTop(close) && event.stopPropagation())
  element!.focus()
  events.add(document, 'focusin', ({ target }) => {
    if (!element!.contains(target as Element) && !isOver(created, target as Element)) element!.focus()
  })
}

function open(created: PhotoSwipe, slides: Slide[]) {
  viewer = created
  const leave = openLayer('dialog', close)
  const stopListening = appEvents.on('close-fullscreen-view', close) // a page that leaves takes the viewer with it
  connectSlides(created, slides)
  created.on('uiRegister', () => {
    created.ui!.registerElement(actionFor(slides))
    created.ui!.registerElement(captionFor(slides))
  })
  // Escape closes the viewer also while it opens, when it doesn't listen itself. A dialog below it stays.
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || isOver(created, document.activeElement)) return
    event.stopPropagation()
    close()
  }
  document.addEventListener('keydown', onKey)
  created.on('bindEvents', () => keepKeyboard(created))
  created.on('destroy', () => {
    document.removeEventListener('keydown', onKey)
    stopListening()
    viewer = undefined
    void statusBar.setVisible(true)
    void leave()
  })
  void statusBar.setVisible(false)
  created.init()
  created.element!.ariaLabel = t('common.label.image')
  waitUntilOpen(created)
}

/**
 * Holds back clicks and keys while the viewer opens: a zoom at that moment would keep it from ever noticing that it is
 * open, and it could not be closed any more.
 */
function waitUntilOpen(created: PhotoSwipe) {
  const isEarly = () => !created.opener.isOpen
  created.element!.addEventListener('click', (event) => isEarly() && event.stopPropagation(), { capture: true })
  created.on('keydown', (event) => isEarly() && event.preventDefault())
}

/** Browsers save the picture, devices offer what they can do with it. */
const actionFor = (slides: Slide[]): UIElementData => ({
  name: 'zv-action',
  order: 8,
  isButton: true,
  title: t(Config.IsBuildTargetBrowser ? 'common.button.download' : 'common.label.share'),
  html: icon(Config.IsBuildTargetBrowser ? mdiTrayArrowDown : mdiShareVariantOutline),
  async onClick(event, _element, { currIndex }) {
    const slide = slides[currIndex]!
    const { absoluteUrl } = await addressesOf(slide)
    if (!zvHelper.isNativeShellPresent()) await savePicture(absoluteUrl, slide.filename, slide.uploadDate)
    else if (Config.OS.isAndroid) offerPicture(absoluteUrl, event)
    else void shareImage(absoluteUrl)
  },
})

/** Closes the viewer, which ignores that while it still opens. */
function close() {
  if (viewer?.opener.isOpen) viewer.close()
  else viewer?.on('openingAnimationEnd', () => void viewer?.close())
}
