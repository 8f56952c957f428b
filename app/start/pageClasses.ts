import { ZvScreenDimensionsService } from '@/ui/screen/ZvScreenDimensionsService'
import { watchScreenSize } from '@/ui/screen/screenSizeClasses'
import { Config, zvHelper } from '@/shell/config'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { zvPlatformReady } from '@/shell/update/zvPlatformReady'

const { body, documentElement: root } = document

/** The classes by which the style sheets adapt to device, build, language and sign-in. */
export function setPageClasses() {
  body.classList.add(`zv-lang-${ZvLanguageService.getLanguage()}`)
  if (!zvHelper.isNativeShellPresent()) addFormFactor()
  body.classList.add(Config.IsBuildTargetBrowser ? 'zv-platform-browser' : 'zv-platform-device')
  void zvPlatformReady().then(testHairlines)

  ZvScreenDimensionsService.start()
  ZvScreenDimensionsService.onInitAndResize((width, height, isPhone, isTablet, isDesktop) => {
    Config.ScreenDimensions = Object.assign(Config.ScreenDimensions ?? {}, {
      width,
      height,
      isPhone,
      isTablet,
      isDesktop,
    })
  })
  watchScreenSize()

  showSignedIn(UserService.signedIn())
  ZvUpdateService.onSignInAndSignOut(
    'appconfig',
    () => showSignedIn(true),
    () => showSignedIn(false),
  )
}

function addFormFactor() {
  const { isMobile, isTablet, isDesktop } = Config.OS
  const name = isMobile ? 'mobile' : isTablet ? 'tablet' : isDesktop ? 'desktop' : undefined
  if (name) body.classList.add(name)
}

/** Some dense screens draw half a pixel as one of their own. */
function testHairlines() {
  if (devicePixelRatio < 2) return
  const line = document.createElement('div')
  line.style.border = '.5px solid transparent'
  body.append(line)
  if (line.offsetHeight === 1) root.classList.add('hairlines')
  line.remove()
}

function showSignedIn(signedIn: boolean) {
  body.classList.toggle('signed-in', signedIn)
  body.classList.toggle('not-signed-in', !signedIn)
}
