/*
 * Finds out whether the running app is too old and asks the user to renew it. A browser build
 * polls `version.json` at its own origin and offers a reload. An installed app first puts its real
 * version into `Config`, then compares that with the organisation's minimum when the tenant
 * service notifies it. Both ways share one flag, which keeps a second dialog from opening while
 * one is shown and has to be cleared when that one ends.
 */
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { ZvOpenUrlService } from '@/ui/open-url/ZvOpenUrlService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { TenantProperties } from '@/tenant/TenantProperties'
import { ZvUtilsService } from '@/ui/utilities/ZvUtilsService'
import { installedVersion } from '@/device/shell'
import { BASE_CONFIG, Config } from '@/shell/config'
import * as errorReporter from '@/shell/errorReporter'
import { FailedResponse } from '@/shell/http/FailedResponse'
import { t, type TextKey } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { reportFailure } from '@/ui/modal/reportFailure'
import { reloadPage, wouldReloadLose } from '@/ui/utilities/leaveWarning'

/**
 * Both in milliseconds: a look every five minutes, and thirty seconds until a request is given up.
 */
const VERSION_POLL = 300_000
const LONGEST_WAIT = 30_000

let dialogIsOpen = false

export async function startVersionCheck() {
  if (Config.IsBuildTargetBrowser) return startBrowserCheck()
  // Must finish before the listener is registered, because `checkInstalledApp` compares
  // `Config.AppVersion`, which holds the build's number until then.
  await readInstalledVersion()
  TenantConfigurationService.getAndNotifyTenantProperties('check-app-version', checkInstalledApp)
}

/** An installed app that is older than the organisation allows leads to the store and nowhere else. */
function checkInstalledApp(tenant: TenantProperties) {
  // The listener can be called again while a dialog is open, so the flag is tested before the
  // versions.
  if (dialogIsOpen || !ZvUtilsService.isVersionOutdated(Config.AppVersion, tenant.requiredMinimalVersion)) return
  dialogIsOpen = true
  const notification = 'appconfig.notification'
  const iosStore = () => ZvOpenUrlService.openUrl(tenant.iosStoreURL ?? '')

  if (!Config.OS.isIOS) {
    const openStore = () => ZvOpenUrlService.openUrl(tenant.androidStoreURL ?? '')
    return insist(`${notification}.body.android.app_outdated`, 'common.label.play_store', openStore)
  }
  if (tenant.requiredStoreType === 'PUBLIC_STORE') {
    const title = t(`${notification}.title.switch_app_store`)
    // `finally` clears the flag after a refusal too, so a later notification can ask again.
    return void ZvPopupService.confirm(title, t(`${notification}.body.switch_app_store`), t('common.label.app_store'))
      .then((confirmed) => confirmed && iosStore())
      .finally(closed)
  }
  if (tenant.requiredStoreType === 'PRIVATE_STORE') {
    const title = t(`${notification}.title.switch_to_business_manager`)
    const body = t(`${notification}.body.switch_to_business_manager`)
    return void ZvPopupService.alert(title, body, t('common.button.ok_understand')).finally(closed)
  }
  insist(`${notification}.body.ios.app_outdated`, 'common.label.app_store', iosStore)
}

const closed = () => void (dialogIsOpen = false)

/** An alert that comes back after each press: the old app has nothing else to offer. */
function insist(body: TextKey, button: TextKey, openStore: () => void) {
  dialogIsOpen = true
  // Clearing the flag, opening the store and the next `insist` run in one go, so no other check
  // gets in between. Each round starts from a promise callback, so the repetition doesn't deepen
  // the call stack.
  void ZvPopupService.alert(t('appconfig.notification.title.device.app_outdated'), t(body), t(button)).then(() => {
    closed()
    openStore()
    insist(body, button, openStore)
  })
}

/** A tab can stay open for weeks: it asks from time to time whether a newer app has been deployed. */
function startBrowserCheck() {
  const origin = ZvUtilsService.getWebBaseUrlDynamic()
  if (origin === BASE_CONFIG.page.localDevelopmentServer) return
  // The first look comes after one interval, not at the start.
  setInterval(() => void lookForNewVersion(origin), VERSION_POLL)
}

async function lookForNewVersion(origin: string) {
  if (dialogIsOpen) return
  try {
    const deployed = await readDeployedVersion(`${origin}/version.json`)
    // The flag is tested again because another dialog may have opened during the request. This
    // return skips `closed()`, which would clear the flag of that other dialog.
    if (dialogIsOpen || !ZvUtilsService.isVersionOutdated(Config.AppVersion, deployed)) return
    dialogIsOpen = true
    // Decided when the dialog opens: what is typed until then determines which text is shown.
    const outdated = wouldReloadLose() ? 'app_outdated' : 'app_outdated_nothing_lost'
    const reload = await ZvPopupService.confirm(
      t('appconfig.notification.title.browser.app_outdated'),
      t(`appconfig.notification.body.browser.${outdated}`),
      t('appconfig.button.ok_reload_app'),
      { cancelText: t('common.button.close') },
    )
    // After a refusal the flag is cleared below, and the next poll asks again.
    if (reload) reloadPage()
  } catch (error) {
    reportFailure(error, 'AppConfig, _checkWebAppVersion: error loading app version')
  }
  closed()
}

/** Some web servers let browsers keep the file, and only `fetch` can ask past what they keep. */
async function readDeployedVersion(url: string) {
  const options = { cache: 'no-store', signal: AbortSignal.timeout(LONGEST_WAIT) } as const
  // A lost connection or a timeout leaves no answer and is reported with status 0; a missing file
  // keeps its own status, such as 404.
  const answer = await fetch(url, options).catch(() => undefined)
  if (!answer?.ok) throw new FailedResponse(answer?.status ?? 0, { method: 'GET', url, headers: {} })
  return ((await answer.json()) as { webapp_version?: string }).webapp_version
}

/** On devices the installed app's version holds, not that of the build. */
async function readInstalledVersion() {
  try {
    const installed = await installedVersion()
    // Without an answer from the device the build's version stays in force.
    if (!installed) return
    const { version, build } = installed
    // Compared before the assignment below, since the message needs the old value.
    if (version !== Config.AppVersion) {
      zvRemoteLogger.error(`AppConfig, appVersion: build has version ${Config.AppVersion}, installed is ${version}`)
    }
    Config.AppVersion = version
    Config.AppVersionCode = build
    errorReporter.setExtra('appVersion', version)
    errorReporter.setExtra('appBuild', build)
  } catch (error) {
    // Logged and not thrown, so that `startVersionCheck` still registers its listener.
    zvRemoteLogger.error('AppConfig, appVersion: Error reading the installed version', error)
  }
}
