/*
 * Builds the viewer's caption element: Vue draws the poster's name into it anew at each slide
 * change, and a press on the name closes the viewer before the profile opens.
 */
import type { UIElementData } from 'photoswipe'
import { h, render } from 'vue'
import { openProfile } from '@/user/openProfile'
import type { Slide } from './FullscreenService'
import ZvPhotoswipeGlobal from './ZvPhotoswipeGlobal.vue'

/** Names whoever has posted the picture on screen. Slides without that have no caption. */
export const captionFor = (slides: Slide[]): UIElementData => ({
  name: 'zv-caption',
  appendTo: 'root',
  onInit(element, viewer) {
    const onProfile = (userId: string) => {
      viewer.close()
      void openProfile(userId)
    }
    viewer.on('change', () => {
      const { userId, uploadDate } = slides[viewer.currIndex]!
      const caption = userId && uploadDate ? h(ZvPhotoswipeGlobal, { userId, uploadDate, onProfile }) : null
      render(caption, element)
    })
    // Rendering null unmounts the component, which Vue wouldn't do by itself here.
    viewer.on('destroy', () => render(null, element))
  },
})
