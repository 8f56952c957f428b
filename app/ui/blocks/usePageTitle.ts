import { shallowRef, watchEffect } from 'vue'
import { pageTitle } from '@/shell/pageTitle'
import { useOnShow } from './useOnShow'

type Title = () => string | undefined
/** That of the screen on show: others are kept. */
const shown = shallowRef<Title>()

/** Names the browser's tab after a screen. To be called by the screen's one header. */
export function usePageTitle(title: Title) {
  useOnShow(
    () => void (shown.value = title),
    () => {
      if (shown.value !== title) return
      shown.value = undefined
      pageTitle.heading = ''
    },
  )
  watchEffect(() => {
    if (shown.value === title) pageTitle.heading = title() ?? ''
  })
}
