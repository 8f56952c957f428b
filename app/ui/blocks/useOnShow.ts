import { getCurrentInstance, onActivated, onBeforeUnmount, onDeactivated, onMounted } from 'vue'

/** Tells a part of a screen when that comes into sight and leaves it. The part can come later, or while it is hidden. */
export function useOnShow(show: () => void, leave: () => void) {
  const instance = getCurrentInstance()
  onMounted(() => {
    if (instance?.proxy?.$el.isConnected) show()
  })
  onActivated(show)
  onDeactivated(leave)
  onBeforeUnmount(leave)
}
