import './guidedTours.css'
import dayjs from 'dayjs'
import { computed, watch } from 'vue'
import { BASE_CONFIG, Config } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { ZvLocalSettings } from '@/shell/storage/ZvLocalSettings'
import { LazyJsInitializer } from '@/shell/update/LazyJsInitializer'
import { useTenant } from '@/tenant/tenantRecord'
import { SideMenuService } from '@/ui/menu/SideMenuService'
import { modals } from '@/ui/modal/ModalPresenterService'
import { popups } from '@/ui/modal/popups'
import * as userStore from '@/user/data/userStore'

/** The function of the outside service. */
const NAME = 'Userlane'
/** In milliseconds: the script waits for the first screen. */
const SCRIPT_WAITS = 3000

type Service = (command: string, ...values: unknown[]) => void
const tell: Service = (...command) => (globalThis as unknown as Record<string, Service>)[NAME]!(...command)

const tenant = useTenant()
let isLoaded = false
let isStarted = false
let isTouring = false
let lastSent = ''

/** The app's version as the service compares it: 3.8.2 is 3008002. */
const versionAsNumber = () =>
  Config.AppVersion.split('.').reduce((number, part) => number * 1000 + Number.parseInt(part, 10), 0)

/** What the service may know of the user; nothing before somebody is signed in whose organisation wants it. */
const attributes = computed(() => {
  const user = userStore.current()?.user
  if (!UserService.signedIn() || !user || !tenant.value.userGuidanceEnabled) return undefined
  return {
    userId: user.id,
    hasRoleAdmin: UserService.hasRoleAdmin(),
    appKey: BASE_CONFIG.settings.serverAppKey,
    isWebApp: Config.IsBuildTargetBrowser,
    appVersionAsNumber: versionAsNumber(),
    createdAt: dayjs(user.createdAt).format('YYYY-MM-DD HH:mm:ss'),
    languageKey: user.language,
  }
})

/** Tours begin on the start page, with nothing over it. */
const hasRoom = computed(
  () =>
    Boolean(attributes.value) &&
    router.currentRoute.value.name === 'home.main.dashboard' &&
    !modals.length &&
    !popups.length &&
    !SideMenuService.coversPage(),
)

const show = (isShown: boolean) => document.body.classList.toggle('shows-guided-tours', isShown)

async function load() {
  await new Promise((resolve) => setTimeout(resolve, SCRIPT_WAITS))
  await LazyJsInitializer.loadScript(NAME, BASE_CONFIG.settings.userGuidanceScriptUrl!, true, true)
  isLoaded = true
  tell('onStart', () => (isTouring = true))
  tell('onComplete', () => endTour())
  tell('onExit', () => {
    endTour()
    if (!Config.IsBuildTargetBrowser) location.reload()
  })
  await follow()
}

function endTour() {
  isTouring = false
  void follow()
}

function send() {
  const record = attributes.value
  const text = JSON.stringify(record) ?? ''
  if (text === lastSent) return
  if (record) {
    tell('identify', record.userId, record)
    tell('user', record.userId, record.createdAt)
    tell('lang', record.languageKey)
  }
  lastSent = text
}

/** A running tour leads through dialogs and menus: nothing hides it. */
async function follow() {
  if (!isLoaded) return
  try {
    send()
    const isWanted = hasRoom.value && !(await ZvLocalSettings.getHideUserGuidance())
    if (isTouring) return
    show(isWanted && hasRoom.value)
    if (!isWanted || isStarted) return
    isStarted = true
    tell('init', BASE_CONFIG.settings.userGuidanceAccountId)
  } catch (error) {
    zvRemoteLogger.error('GuidedTours: Error telling the service', error)
  }
}

function start() {
  watch([attributes, hasRoom], () => void follow())
  const stop = watch(
    () => Boolean(attributes.value),
    (isWanted) => {
      if (!isWanted) return
      void Promise.resolve().then(() => stop())
      load().catch((error) => zvRemoteLogger.error('GuidedTours: Error loading the service', error))
    },
    { immediate: true },
  )
}

/** Guided tours of an outside service, for organisations that want them. */
export const guidedTours = { start }
