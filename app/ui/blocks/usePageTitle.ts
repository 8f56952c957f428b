import {
  getCurrentInstance,
  onActivated,
  onBeforeUnmount,
  onDeactivated,
  onMounted,
  shallowRef,
  watchEffect,
} from 'vue'
import { pageTitle } from '@/shell/pageTitle'

type Title = () => string | undefined
/** That of the screen on show: others are kept. */
const shown = shallowRef<Title>()

/** Names the browser's tab after a screen. To be called by the screen's one header. */
export function usePageTitle(title: Title) {
  const show = () => void (shown.value = title)
  function leave() {
    if (shown.value !== title) return
    shown.value = undefined
    pageTitle.heading = ''
  }
  // The header can come when the screen is there already, or while that is hidden.
  const instance = getCurrentInstance()
  onMounted(() => instance?.proxy?.$el.isConnected && show())
  onActivated(show)
  onDeactivated(leave)
  onBeforeUnmount(leave)
  watchEffect(() => {
    if (shown.value === title) pageTitle.heading = title() ?? ''
  })
}
