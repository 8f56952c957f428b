import { nextTick, onMounted, onScopeDispose, type ShallowRef } from 'vue'
import { Config } from '@/shell/config'
import { router } from '@/shell/router'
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

/** Gives the keyboard to the screen as a whole: Tab goes on at the first thing in it. */
export function focusScreen(screens: HTMLElement) {
  // The screen gets a name for screen readers, which tell what has the keyboard.
  screens.ariaLabel = screens.querySelector('h1')?.textContent.trim() ?? null
  // The screen takes the focus only for now: a click beside the controls would else take the scrolling by key from it.
  screens.tabIndex = -1
  screens.addEventListener('blur', giveUpName, { once: true })
  screens.focus({ preventScroll: true })
}

/** One function for all visits: the screen can have the focus already, and would hold one more for each of them. */
function giveUpName({ currentTarget }: FocusEvent) {
  for (const name of ['tabindex', 'aria-label']) (currentTarget as HTMLElement).removeAttribute(name)
}
