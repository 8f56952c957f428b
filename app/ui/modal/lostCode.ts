import { t } from '@/shell/languages/texts'
import { router } from '@/shell/router'
import { openPopup, type PopupButton, type PopupPromise } from './popups'

let isLost = false
let popup: PopupPromise<void> | undefined

const start = () => window.addEventListener('vite:preloadError', () => (isLost = true))

/**
 * Screens and dialogs load their code when they first open. A browser never asks again for code that it didn't get: after
 * a lost connection, or a new version that has replaced the files, nothing but a reload helps. False when none is missing.
 */
function offerReload(address = location.href) {
  if (popup) return true
  if (!isLost) return false
  isLost = false
  const reload = () => {
    history.replaceState(history.state, '', address)
    location.reload()
  }
  const buttons: PopupButton[] = [{ text: t('appconfig.button.reload_app'), type: 'button-assertive', onTap: reload }]
  const hasScreen = router.currentRoute.value.matched.length > 0
  if (hasScreen) buttons.unshift({ text: t('common.button.close'), type: 'button-assertive-outline' })
  popup = openPopup({
    title: t('common.notification.title.code_missing'),
    body: t('common.notification.body.code_missing'),
    buttons,
    kind: 'question',
    dismissed: hasScreen ? { answer: undefined } : undefined,
  })
  void popup.then(() => (popup = undefined))
  return true
}

export const lostCode = { start, offerReload }
