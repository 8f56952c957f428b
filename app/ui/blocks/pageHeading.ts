import { getCurrentInstance, onActivated, onBeforeUnmount, onDeactivated, onMounted, shallowRef } from 'vue'

type Title = () => string
const shown = shallowRef<Title>()

/** The title of the page on screen: a frame can show it in its bar, where phones have room for it. */
export const pageHeading = () => shown.value?.()

/** To be called by the one header of a page. */
export function usePageHeading(title: Title) {
  const show = () => void (shown.value = title)
  const leave = () => void (shown.value === title && (shown.value = undefined))
  // The header can come when the page is there already, or while that is hidden.
  const instance = getCurrentInstance()
  onMounted(() => instance?.proxy?.$el.isConnected && show())
  onActivated(show)
  onDeactivated(leave)
  onBeforeUnmount(leave)
}
