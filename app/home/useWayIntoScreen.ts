import { nextTick, onMounted, onScopeDispose, type ShallowRef } from 'vue'
import { Config } from '@/shell/config'
import { router } from '@/shell/router'
import { focusScreen } from '@/ui/keyboard/focusScreen'
import { keptFocus } from '@/ui/keyboard/keptFocus'

const MENUS = '[id$=home-sidemenu-left], #home-button, .home-header .q-btn:not(.history-nav-button)'

/**
 * Where the keyboard goes on after a change of screen. Whoever has chosen a screen in the left menu, or in what a button of the
 * bar has opened, goes on in it by Tab, and not through the rest of the menu. Whoever comes back to a screen goes on where they have left it.
 */
export function useWayIntoScreen(screens: Readonly<ShallowRef<HTMLElement | null>>) {
  /** What had the keyboard last, by screen. */
  const left = new WeakMap<Element, HTMLElement>()
  const shown = () => screens.value?.firstElementChild

  onMounted(() => {
    screens.value!.addEventListener('focusin', ({ target }) => {
      const screen = shown()
      if (screen && target !== screens.value) left.set(screen, target as HTMLElement)
    })
    // The frame opens after the sign-in or on the way into the console. When the app has only just started, the
    // keyboard begins at its top.
    if (keptFocus.isLost()) focusScreen(screens.value!)
  })
  onScopeDispose(
    router.afterEach(async (to, from, failure) => {
      if (failure) return
      await nextTick()
      if (!screens.value?.isConnected) return
      const isInMenu = document.activeElement?.closest(MENUS)
      // The focus went with the screen that had it, was on that screen as a whole, or is on a button that leads no
      // further back.
      const isLost = () =>
        to.path !== from.path &&
        (document.activeElement === screens.value || document.activeElement?.matches('body, :disabled'))
      // On phones a field that gets the focus would open their keyboard.
      if (!Config.isMobileOrTablet && !isInMenu && isLost()) left.get(shown()!)?.focus({ preventScroll: true })
      // A screen with a field to write in has the cursor by now.
      if (isInMenu || isLost()) focusScreen(screens.value)
    }),
  )
}
