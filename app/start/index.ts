/*
 * Brings the app from an empty page to its first screen, in one async function that runs its steps
 * from top to bottom. The layers are connected first, then stored values and texts are loaded,
 * then services and page-wide listeners start, and at last the Vue app is mounted. A rejected step
 * that is awaited without a catch ends the start there, while steps marked with void run alongside
 * and hold nothing up. The helpers below the function serve single steps.
 */
import { createApp } from 'vue'
import { Dark, Quasar } from 'quasar'
import { icons } from './icons'
import App from './App.vue'
import * as lostCode from '@/ui/modal/lostCode'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { followLanguage } from '@/ui/blocks/quasarLanguage'
import { startClickGuard } from '@/ui/directives/clickGuard'
import * as pointerPress from '@/ui/directives/pointerPress'
import * as composedWords from '@/ui/keyboard/composedWords'
import { enterChooses } from '@/ui/keyboard/enterChooses'
import { foreignFocus } from '@/ui/keyboard/foreignFocus'
import { translatedTexts } from '@/ui/html/translatedTexts'
import { keptFocus } from '@/ui/keyboard/keptFocus'
import { layerKeys } from '@/ui/keyboard/layerKeys'
import { noAutofill } from '@/ui/keyboard/noAutofill'
import { returnCloses } from '@/ui/keyboard/returnCloses'
import { scrollKeys } from '@/ui/keyboard/scrollKeys'
import { shownFocus } from '@/ui/keyboard/shownFocus'
import { ZvKeyboardService } from '@/ui/keyboard/ZvKeyboardService'
import { forwardLifecycle, nativeStore } from '@/device/shell'
import { splashScreen } from '@/device/splashScreen'
import { DeeplinkService } from '@/entrance/DeeplinkService'
import { startRoutes } from '@/routes'
import { BASE_CONFIG, Config, ENV, zvHelper } from '@/shell/config'
import * as errorReporter from '@/shell/errorReporter'
import { startHttp } from '@/shell/http/http'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { router } from '@/shell/router'
import { openPages } from '@/shell/session/openPages'
import { UserService } from '@/shell/session/UserService'
import { ZvNonvolatileStorage } from '@/shell/storage/ZvNonvolatileStorage'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvTaskPoolService } from '@/shell/update/ZvTaskPoolService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { upperLayers } from '@/shell/upperLayers'
import { clearViewCache } from '@/shell/viewCache'
import { completeStart } from './completion'
import { setPageClasses } from './pageClasses'
import { detectPlatform } from './platformDetection'
import { startTenantRecord } from './tenantRecord'
import { startSubjects } from './subjects'
import { startVersionCheck } from './versionCheck'

/** What Quasar would do on phones: our own styles keep the edges of the screen free, a second margin would double that. */
const capacitor = { backButton: false, androidStatusBarPadding: false, iosStatusBarPadding: false }

/** Starts the app. The order counts: each step relies on those before it. */
export async function start() {
  startErrorReporting()
  lostCode.start()
  detectPlatform()
  // Until this has run, the shell has no native store, and its errors only go to the console.
  connectLayers()
  startHttp()

  // The two load side by side, and the services below start only when both are there. If either
  // fails, nothing is mounted.
  await Promise.all([zvStorage.load(), ZvLanguageService.start()])
  ZvNonvolatileStorage.start()
  ZvUpdateService.start()
  UserService.start()
  openPages.start()
  startSubjects()
  startRoutes()

  await startTenantRecord()
  void startVersionCheck()
  ZvTaskPoolService.setMaxParallelTasks(5)
  void forwardLifecycle()
  setPageClasses()
  ZvKeyboardService.start()
  startClickGuard()
  enterChooses.start()
  composedWords.start()
  noAutofill.start()
  returnCloses.start()
  translatedTexts.start()
  foreignFocus.start()
  keptFocus.start()
  layerKeys.start()
  scrollKeys.start()
  shownFocus.start()
  pointerPress.start()
  // The code for copying is fetched when the user first begins to select something, which comes
  // before copying it. Because of once, a failed import isn't tried again.
  document.addEventListener('selectstart', prepareCopies, { once: true })
  askForNotifications()
  void DeeplinkService.init()
  // The import stands behind the condition so that browsers don't load the code for phones. What
  // startPhone gives is handed to App as its cover; in a browser there is none.
  const cover = Config.IsBuildTargetBrowser ? undefined : await (await import('./phone')).startPhone()
  // Sets Config.successfullyCompleted at once, so the promise is there before any screen is
  // mounted.
  completeStart()

  // The router follows the browser's address only from the first screen on.
  const stopFollowing = router.options.history.listen((address) => void router.replace(address))
  // Installing the router begins the first navigation. Address changes that come before it is done
  // are caught by the listener above.
  createApp(App, { cover })
    .use(Quasar, { iconSet: icons, config: { capacitor, dark: Dark.isActive } })
    .use(router)
    .mount('#app')
  followLanguage()
  // A failed first navigation must not end the start here, or the listener and the splash element
  // would stay.
  await router.isReady().catch(() => undefined) // the router tells of it
  // From now on the router listens by itself; with both, each change of address would be handled
  // twice.
  stopFollowing()
  document.getElementById('splash')?.remove()
}

/**
 * When the switch is off, neither the tags nor the flag in Config are set. The tenant tag joins
 * two keys: "app" and "one" give "app_one".
 */
function startErrorReporting() {
  if (!BASE_CONFIG.switches.enableRemoteErrorLogging) return
  const { serverAppKey, serverTenantKey } = BASE_CONFIG.settings
  errorReporter.setTags({ env: ENV.name, tenant: `${serverAppKey}_${serverTenantKey}` })
  Config.errorReportingInitialized = true
}

/** Gives the shell what it may not import. */
function connectLayers() {
  upperLayers.showError = (body, title) => void NotificationFactory.error(body, title)
  upperLayers.clearViewCache = () => void clearViewCache()
  // Handed over without its object, so hide must not rely on this being splashScreen.
  upperLayers.hideSplashScreen = splashScreen.hide
  if (zvHelper.isNativeShellPresent()) upperLayers.nativeStore = nativeStore
}

/**
 * Does nothing on phones and tablets, in browsers without notifications, or once the user has
 * granted or denied them.
 */
function askForNotifications() {
  if (Config.isMobileOrTablet || !('Notification' in window) || Notification.permission !== 'default') return
  // Browsers only ask for a page that the user has touched, and nobody says yes before knowing what it is about.
  const ask = () => {
    // Clicks before sign-in leave the listener in place, which is why it isn't registered with
    // once: the first click after sign-in asks.
    if (!UserService.signedIn()) return
    // Removed before asking, so that further clicks while the question is open don't ask again.
    document.removeEventListener('click', ask)
    void Notification.requestPermission()
  }
  document.addEventListener('click', ask)
}

/** Without this code the browser copies by itself. */
const prepareCopies = () =>
  void import('@/ui/html/copiedMarkup').then(
    ({ copiedMarkup }) => copiedMarkup.start(),
    () => undefined,
  )
