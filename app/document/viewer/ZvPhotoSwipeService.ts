import { reportFailure } from '@/ui/modal/reportFailure'
import type { Slide } from './FullscreenService'

let isLoading = false

/** Shows pictures over the whole page, one at a time. There is one viewer at most, which loads when it is first needed. */
async function show(slides: Slide[], index: number) {
  if (isLoading || !slides.length) return
  isLoading = true
  try {
    const { openViewer } = await import('./photoViewer')
    openViewer(slides, index)
  } catch (error) {
    reportFailure(error, 'ZvPhotoSwipeService: Error opening the viewer', { tell: true })
  } finally {
    isLoading = false
  }
}

export const ZvPhotoSwipeService = { show }
