import { onMounted, onScopeDispose, reactive, ref, type Ref } from 'vue'
import { storeAddresses } from '@/account/installation/stores'
import { BASE_CONFIG, Config } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { serverNews } from '@/shell/update/serverNews'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import * as menuSections from '@/ui/menu/menuSections'

/** The first screen comes first: the sections follow when the menu is seen, at the latest after this time. */
const sectionsFollow = () => (Config.IsBuildTargetBrowser ? 500 : 6000)

/**
 * So often the menu asks for its entries: nothing tells that a channel, calendar or link has another name, address or
 * place.
 */
const REFRESH_INTERVAL = 900_000
/**
 * In milliseconds. Who is back after longer can have changed something on another device, such as a star, and timers rest in a
 * pocket.
 */
const OLD_AT_RETURN = 10_000

let refreshedAt = Date.now()
function refresh() {
  refreshedAt = Date.now()
  appEvents.send('menu:refresh')
}

function refreshWhatIsOld() {
  const age = Date.now() - refreshedAt
  if (age > OLD_AT_RETURN && serverNews.canBeSince(performance.now() - age)) refresh()
}

/** The sections have been drawn once: a menu that is built later needn't wait for them again. */
const rendered = ref(false)

function useRendered(root: Readonly<Ref<HTMLElement | null>>) {
  const render = () => void (rendered.value = true)
  const timer = setTimeout(render, sectionsFollow())
  const observer = new IntersectionObserver((entries) => entries.at(-1)!.isIntersecting && render())
  onMounted(() => observer.observe(root.value!))
  onScopeDispose(() => {
    clearTimeout(timer)
    observer.disconnect()
  })
}

/** Opens the installed app from a phone's browser. Android's browsers know whether there is one, and else lead to the store. */
export function openApp() {
  const { customUrlScheme: scheme } = BASE_CONFIG.settings
  const { playStore } = storeAddresses()
  const store = Config.OS.isBrowserAndroid && playStore && encodeURIComponent(playStore)
  location.assign(store ? `intent://#Intent;scheme=${scheme};S.browser_fallback_url=${store};end` : `${scheme}://`)
}

export function showInstallInstructions() {
  const dialog = ZvModalService.showAppInstallation()
  void openDialog(dialog, 'SidemenuLeftController: Close app-installation modal with error')
}

export function useSidemenuLeftController(root: Readonly<Ref<HTMLElement | null>>) {
  const isBrowserPaused = ref(false)
  const scroller = ref<Element>()

  menuSections.restore()
  useRendered(root)
  ZvUpdateService.onInterval('sidemenu-left', refresh, REFRESH_INTERVAL)
  ZvUpdateService.onResumeOrOnline('sidemenu-left', refreshWhatIsOld, true)
  onMounted(() => (scroller.value = root.value?.parentElement ?? undefined))
  ZvUpdateService.onBrowserPauseOrResume('sidemenu-left', (paused) => (isBrowserPaused.value = paused), true)

  return reactive({
    rendered,
    isBrowserPaused,
    /** What scrolls the menu. */
    scroller,
  })
}
