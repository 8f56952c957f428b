import { t } from '@/shell/languages/texts'
import { forgetLostFiles } from '@/shell/lostFiles'
import { router } from '@/shell/router'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { reloadPage, wouldReloadLose } from '../utilities/leaveWarning'
import { openPopup, type PopupButton, type PopupPromise } from './popups'

/** In milliseconds: so soon a failure follows from it. Code that was only to be there ahead is asked for again when it is needed. */
const FOLLOWS = 1000
let lostAt = -Infinity
let popup: PopupPromise<void> | undefined

export const start = () => window.addEventListener('vite:preloadError', () => (lostAt = performance.now()))

/**
 * Screens and dialogs load their code when they first open. A browser never asks again for code that it didn't get: after
 * a lost connection, or a new version that has replaced the files, nothing but a reload helps. False when none is missing.
 */
export function offerReload(address = location.href) {
  if (popup) return true
  if (performance.now() - lostAt > FOLLOWS) return false
  lostAt = -Infinity
  ask(address, !ZvUpdateService.isOnline())
  return true
}

function ask(address: string, isOffline: boolean) {
  const missing = wouldReloadLose() ? 'code_missing' : 'code_missing_nothing_lost'
  const [text, body] = isOffline
    ? [t('common.button.try_again'), t('common.notification.body.code_missing_offline')]
    : [t('appconfig.button.reload_app'), t(`common.notification.body.${missing}`)]
  const buttons: PopupButton[] = [{ text, isMain: true, onTap: () => void reload(address) }]
  const hasScreen = router.currentRoute.value.matched.length > 0
  if (hasScreen) buttons.unshift({ text: t('common.button.close') })
  popup = openPopup({
    title: t('common.notification.title.code_missing'),
    body,
    buttons,
    kind: 'question',
    dismissed: hasScreen ? { answer: undefined } : undefined,
  })
  void popup.then(() => (popup = undefined))
}

/** Without an answer from the server the browser would show its own error page in place of the app. */
async function reload(address: string) {
  const isThere = await fetch(location.pathname, { method: 'HEAD', cache: 'no-store' }).then(
    ({ ok }) => ok,
    () => false,
  )
  if (!isThere) return ask(address, true)
  await forgetLostFiles()
  history.replaceState(history.state, '', address)
  reloadPage()
}
