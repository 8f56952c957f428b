/** Whether somebody has enlarged the page with two fingers. One finger then moves the page, and swipes and pulls rest. */
export const isEnlarged = () => (window.visualViewport?.scale ?? 1) > 1.01

/** Style sheets know it by a class. */
export function followEnlargement() {
  window.visualViewport?.addEventListener('resize', () =>
    document.documentElement.classList.toggle('zv-enlarged', isEnlarged()),
  )
}
