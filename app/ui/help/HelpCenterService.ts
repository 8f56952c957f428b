import { BASE_CONFIG, Config } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { LazyJsInitializer } from '@/shell/update/LazyJsInitializer'
import { ModalPresenterService } from '../modal/ModalPresenterService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { TenantProperties } from '@/tenant/TenantProperties'

const SCRIPT = 'ze-snippet'

/** What the widget's script puts on the page and reads from it. */
const page = globalThis as { zE?: (...command: unknown[]) => void; zESettings?: ReturnType<typeof widgetSettings> }

let active = false
/** Who hides the widget: open dialogs, by their ids. */
const hideReasons = new Set<string>()

const widgetSettings = ({ primaryColor }: TenantProperties) => ({
  webWidget: {
    color: { theme: primaryColor },
    offset: { vertical: '5px' },
    position: { horizontal: 'right', vertical: 'top' },
  },
})

const showOrHide = () => page.zE?.('webWidget', active && !hideReasons.size ? 'show' : 'hide')

function initHelpCenter() {
  const url = BASE_CONFIG.settings.helpDeskScriptUrl
  if (Config.OS.isMobile || !url) return
  active = true
  if (LazyJsInitializer.isAlreadyLoaded(SCRIPT)) showOrHide()
  else void load(url)
}

async function load(url: string) {
  try {
    await LazyJsInitializer.loadScript(SCRIPT, url, true, true)
  } catch (error) {
    return zvRemoteLogger.error('HelpCenterService: Error loading the widget', error)
  }
  page.zESettings = widgetSettings(TenantConfigurationService.getTenantProperties())
  showOrHide() // the user may have left the admin console meanwhile
}

function setActive(isActive: boolean) {
  active = isActive
  hideReasons.clear()
  showOrHide()
}

function hideHelpCenter(reason: string) {
  hideReasons.add(reason)
  showOrHide()
}

function showHelpCenter(reason: string) {
  hideReasons.delete(reason)
  showOrHide()
}

/** The help desk's widget, which administrators see in the admin console on tablets and desktops. */
export const HelpCenterService = {
  start: () =>
    ModalPresenterService.pauseWhileOpen((modalId) => {
      hideHelpCenter(modalId)
      return () => showHelpCenter(modalId)
    }),
  /** Loads the widget, or shows it again. */
  initHelpCenter,
  activateHelpCenter: () => setActive(true),
  deactivateHelpCenter: () => setActive(false),
  /** Hides the widget until the same reason is taken back. */
  hideHelpCenter,
  showHelpCenter,
  updateSettings: (record: TenantProperties) => page.zE?.('webWidget', 'updateSettings', widgetSettings(record)),
}
