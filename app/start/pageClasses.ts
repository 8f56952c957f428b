/*
 * Puts what the style sheets need on the page: classes on body and root, custom properties on
 * root. setPageClasses sets at once what is known and leaves the status bar and the hairline test
 * until zvPlatformReady resolves. Screen size and sign-in can change later, so the callbacks
 * registered there keep Config.ScreenDimensions and the two sign-in classes current. It reads
 * Config.OS, which has to be filled before the call.
 */
import { followEnlargement } from '@/ui/screen/enlarged'
import { ZvScreenDimensionsService } from '@/ui/screen/ZvScreenDimensionsService'
import { watchScreenSize } from '@/ui/screen/screenSizeClasses'
import { PHONE_WIDTH, TABLET_WIDTH } from '@/ui/screen/widths'
import { statusBar } from '@/device/statusBar'
import { Config, zvHelper } from '@/shell/config'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { zvPlatformReady } from '@/shell/update/zvPlatformReady'
import { followTextSize } from './textSize'

const { body, documentElement: root } = document

/** The classes and layout variables by which the style sheets adapt to device, build, language and sign-in. */
export function setPageClasses() {
  body.classList.add(`zv-lang-${ZvLanguageService.getLanguage()}`)
  if (!CSS.supports('bottom: env(safe-area-inset-bottom)')) {
    setLayoutWithoutInsets(window.innerWidth)
    void zvPlatformReady().then(moveBelowStatusBar)
  }
  if (!zvHelper.isNativeShellPresent()) addFormFactor()
  body.classList.add(Config.IsBuildTargetBrowser ? 'zv-platform-browser' : 'zv-platform-device')
  void zvPlatformReady().then(testHairlines)

  ZvScreenDimensionsService.start()
  ZvScreenDimensionsService.onInitAndResize((width, height, isPhone, isTablet, isDesktop) => {
    // Fills the existing object instead of replacing it, so whoever holds a reference to it sees
    // the new size too.
    Config.ScreenDimensions = Object.assign(Config.ScreenDimensions ?? {}, {
      width,
      height,
      isPhone,
      isTablet,
      isDesktop,
    })
  })
  watchScreenSize()
  followTextSize()
  followEnlargement()

  showSignedIn(UserService.signedIn())
  ZvUpdateService.onSignInAndSignOut(
    'appconfig',
    () => showSignedIn(true),
    () => showSignedIn(false),
  )
}

/** For web views that don't know of safe areas: the heights without the insets. Measured once. */
export function setLayoutWithoutInsets(width: number) {
  // The limit itself still counts as tablet. The negative variable is built from the same value,
  // '6.6rem' giving '-6.6rem', so the two can't drift apart.
  const footer = width <= TABLET_WIDTH ? '6.6rem' : '7.6rem'
  const variables = {
    '--barHeaderSize': width <= PHONE_WIDTH ? '4rem' : '5rem',
    '--modalBarHeaderSize': '64px',
    '--chatFooterBarHeight': footer,
    '--chatFooterBarHeightNegative': `-${footer}`,
    '--modalMessagesFooterBarHeight': '3.2rem',
    '--buttomBottomHeight': '90px',
  }
  for (const [name, value] of Object.entries(variables)) root.style.setProperty(name, value)
}

/** Such a web view only makes room for the status bar when it appears. */
async function moveBelowStatusBar() {
  await statusBar.setVisible(false)
  await statusBar.setVisible(true)
}

function addFormFactor() {
  const { isMobile, isTablet, isDesktop } = Config.OS
  // A smart TV is none of the three after detectPlatform, so it gets no class.
  const name = isMobile ? 'mobile' : isTablet ? 'tablet' : isDesktop ? 'desktop' : undefined
  if (name) body.classList.add(name)
}

/** Some dense screens draw half a pixel as one of their own. */
function testHairlines() {
  if (devicePixelRatio < 2) return
  const line = document.createElement('div')
  line.style.border = '.5px solid transparent'
  // Only an element in the document has a layout; detached, its offsetHeight would be 0.
  body.append(line)
  // Top and bottom border add up: 0.5 + 0.5 gives 1 where half pixels are drawn, while borders
  // rounded to 0 or 1 give 0 or 2.
  if (line.offsetHeight === 1) root.classList.add('hairlines')
  line.remove()
}

function showSignedIn(signedIn: boolean) {
  // The second argument forces the state, so a repeated call changes nothing and body carries
  // exactly one of the two classes.
  body.classList.toggle('signed-in', signedIn)
  body.classList.toggle('not-signed-in', !signedIn)
}
