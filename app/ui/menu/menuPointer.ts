import { ModalPresenterService } from '../modal/ModalPresenterService'
import { ZvScreenDimensionsService } from '../screen/ZvScreenDimensionsService'
import { Config } from '@/shell/config'

/** All widths and places are in pixels. */
const MENU_WIDTH = 310
const HEADER = 90
const MIN_SCREEN = 1024

/** How near the left edge the pointer opens the menu; the larger the screen and the lower the pointer, the earlier. */
const openingWidths: [below: number, widths: [above200: number, above300: number, lower: number]][] = [
  [1500, [40, 40, 40]],
  [1800, [60, 90, 100]],
  [2000, [50, 100, 150]],
  [Infinity, [50, 120, 220]],
]

export function openingWidth(screenWidth: number, y: number) {
  const [, widths] = openingWidths.find(([below]) => screenWidth < below)!
  return widths[y < 200 ? 0 : y < 300 ? 1 : 2]
}

interface Menu {
  isOpen(): boolean
  /** Whether the user has opened the menu on purpose. */
  isKept(): boolean
  open(): void
  close(): void
}

/** On desktops the menu comes when the pointer nears the left edge, and goes when it moves away. */
export function followPointer(menu: Menu) {
  if (Config.isMobileOrTablet) return
  const screenWidth = () => ZvScreenDimensionsService.getScreenDimensions().width
  const isBlocked = () => menu.isKept() || ModalPresenterService.isModalDialogOpen()

  document.addEventListener('mousemove', ({ clientX: x, clientY: y }) => {
    const isCandidate = menu.isOpen() ? x > MENU_WIDTH : y > HEADER && x < 220
    if (!isCandidate || isBlocked()) return
    const width = screenWidth()
    if (width < MIN_SCREEN) return
    if (menu.isOpen()) menu.close()
    else if (x < openingWidth(width, y)) menu.open()
  })
  document.documentElement.addEventListener('mouseleave', () => {
    if (menu.isOpen() && !isBlocked()) menu.close()
  })
}
