import { nextTick, onScopeDispose, type ShallowRef } from 'vue'
import { router } from '@/shell/router'

/** Whoever has chosen a screen in the left menu goes on in that screen by Tab, and not through the rest of the menu. */
export function useWayIntoScreen(screens: Readonly<ShallowRef<HTMLElement | null>>) {
  onScopeDispose(
    router.afterEach(async (_to, _from, failure) => {
      if (failure || !document.activeElement?.closest('[id$=home-sidemenu-left]')) return
      await nextTick()
      // A screen with a field to write in has the cursor by now.
      if (!screens.value || document.activeElement?.closest('main, .q-dialog')) return
      // Only for now: a click beside the controls would else take the scrolling by key from the screen.
      screens.value.tabIndex = -1
      screens.value.addEventListener('blur', () => screens.value?.removeAttribute('tabindex'), { once: true })
      screens.value.focus({ preventScroll: true })
    }),
  )
}
