import { mdiAlertOutline } from '@quasar/extras/mdi-v7'
import { QIcon } from 'quasar'
import { h } from 'vue'
import { Config } from '@/shell/config'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import * as lostCode from './lostCode'
import { ShownText, type PopupText } from './markupText'
import { hideNotice, showNotice, type NoticeKind } from './notice'
import { openPopup, type PopupButton, type PopupPromise } from './popups'

interface NoticeOptions {
  /** In milliseconds, in place of the usual time. */
  showTime?: number
}

/** How long the notices stay, in milliseconds. */
const SHORT = 1000
const MEDIUM = 3000
const LONG = 4000

const timed =
  (kind: NoticeKind, usualTime: number) =>
  (message?: PopupText, subject?: PopupText, { showTime = usualTime }: NoticeOptions = {}) =>
    showNotice({ kind, message, subject }, showTime)

const withSign =
  (text: PopupText): PopupText =>
  () => [h(QIcon, { name: mdiAlertOutline, class: 'zv-popup__warning' }), h(ShownText, { text })]

/** For what has only worked in part: stays until the user closes it. */
function warning(message: PopupText, subject?: PopupText) {
  hideNotice()
  const [title, body] = subject ? [subject, message] : [message]
  const buttons = [closeButton()]
  void openPopup<void>({ title: withSign(title), body, buttons, kind: 'message', dismissed: { answer: undefined } })
}

/** Errors on screen by their text: ten requests that fail together need one popup. */
const shownErrors = new Map<unknown, PopupPromise<void>>()

/** Shows an error until the user closes it, however long they read; resolves then. */
function error(body: PopupText, title: PopupText = '', offerSignOut = false): Promise<void> {
  hideNotice()
  const key = typeof body === 'string' && typeof title === 'string' ? `${title}\n${body}` : Symbol('error')
  const shown = shownErrors.get(key)
  if (shown) return shown

  const popup = openPopup<void>({
    title: withSign(title),
    body: () => [h(ShownText, { text: body }), h('div', { class: 'metadata-bottom--error-notification' }, version())],
    buttons: [...(offerSignOut && UserService.signedIn() ? [signOutButton()] : []), closeButton()],
    kind: 'message',
    dismissed: { answer: undefined },
  })
  shownErrors.set(key, popup)
  void popup.then(() => shownErrors.delete(key))
  return popup
}

const closeButton = (): PopupButton => ({ text: t('common.button.close'), isMain: true })
/** For a new beginning: what the user was writing is there after the next sign-in. */
const signOutButton = (): PopupButton => ({
  text: t('common.button.sign_out'),
  onTap: () => void UserService.signOut('paused'),
})

function version() {
  const build = Config.AppVersionCode ? `\u00A0(build ${Config.AppVersionCode})` : ''
  return `${t('mysettings.text.app_version')}: ${Config.AppVersion}${build}`
}

/** Feedback for the user: short notices, the spinner over a page that is busy, and errors. */
export const NotificationFactory = {
  success: timed('success', SHORT),
  successWithLongShowTime: (message?: PopupText) => showNotice({ kind: 'success', message }, MEDIUM),
  info: timed('info', LONG),
  warning,
  back: () => showNotice({ kind: 'back' }, SHORT),
  forward: () => showNotice({ kind: 'forward' }, SHORT),
  /** Blocks the page until `hide` or the next notice. */
  showWithSpinner: (message?: PopupText, letsWrite?: boolean) => showNotice({ kind: 'spinner', message, letsWrite }),
  hide: hideNotice,
  error,
  /** `cause` is what has failed: a server out of reach is no riddle, and signing out wouldn't help. */
  unexpectedError(cause?: unknown) {
    if (lostCode.offerReload()) return
    if (ServerErrorService.unanswered(cause))
      void error(
        t('common.servererror.notification.body.service_offline'),
        t('common.servererror.notification.title.service_offline'),
      )
    else
      void error(t('common.notification.body.unexpected_error'), t('common.notification.title.unexpected_error'), true)
  },
}
