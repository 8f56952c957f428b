import { Config } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { completeUrl } from '@/shell/http/completeUrl'
import { watchSession } from '@/shell/session/sameSession'
import { ImageUrlService } from '@/tenant/ImageUrlService'
import { tenant } from '@/tenant/tenantRecord'
import { ModalPresenterService } from '@/ui/modal/ModalPresenterService'
import { closeAllToasts, showToast, withdrawNewsOf } from '@/ui/notices/toasts'

/** The browser's notices by their texts. The computer keeps them in its list until somebody closes them. */
const browserNotices = new Map<string, { notice: Notification; about?: string }>()

/** Of which group, channel or form news tells, and how much is new there by now. */
export interface Place {
  about: string
  sum: number
  /** The browser's notices are push notifications, too: not everybody wants them of all places. */
  isMuted(): Promise<boolean>
}

/** Places of which there will be a notice once it is known whether the user wants it. */
const asked = new Set<Place>()
async function isWanted(place: Place) {
  asked.add(place)
  const isMuted = await place.isMuted()
  return asked.delete(place) && !isMuted // somebody can have looked there meanwhile
}

/**
 * Shows a notice of the browser itself, which is also seen when the app isn't. Asks for the permission when it must. On
 * phones browsers ask too, but show none.
 */
async function sendWebappNotification(text: string, clickAction: () => void, place?: Place) {
  if (Config.isMobileOrTablet || !('Notification' in window)) return
  const isOver = watchSession()
  try {
    const { permission } = Notification
    if (permission === 'denied' || (place && !(await isWanted(place)))) return
    const isAllowed =
      permission === 'granted' || (permission === 'default' && (await Notification.requestPermission()) === 'granted')
    if (isAllowed && !isOver()) showBrowserNotice(text, clickAction, place)
  } catch (error) {
    report(error)
  }
}

function showBrowserNotice(text: string, clickAction: () => void, { about, sum }: Partial<Place> = {}) {
  const icon = completeUrl(ImageUrlService.tenantAppIconSmall())
  browserNotices.get(text)?.notice.close()
  // What another window has told as well comes without a sound, and so would further news under the same tag.
  const notice = new Notification(tenant.value.title ?? '', { body: text, icon, tag: `${text} ${sum}` })
  browserNotices.set(text, { notice, about })
  notice.onerror = report
  notice.onclick = () => {
    window.focus()
    notice.close()
    ModalPresenterService.leaveFor(clickAction)
  }
}

const report = (error: unknown) =>
  zvRemoteLogger.error('InAppNotificationService: Create webapp notification error', error)

const showInAppNotification = (text: string, clickAction?: () => void, place?: Partial<Place>) =>
  showToast('info', text, clickAction, place)
const showInAppNotificationWarning = (text: string) => showToast('warning', text)

/** For news of a place at which the user has looked. */
function withdraw(place: string) {
  withdrawNewsOf(place)
  for (const each of asked) if (each.about === place) asked.delete(each)
  for (const [text, { notice, about }] of browserNotices) {
    if (about !== place) continue
    notice.close()
    browserNotices.delete(text)
  }
}

/** Closes all notices. They name the user's groups and chats, and lead there: they aren't for whoever comes next. */
function closeAll() {
  closeAllToasts()
  for (const { notice } of browserNotices.values()) notice.close()
  browserNotices.clear()
}

function start() {
  appEvents.on('close-all-modals', (data) => data?.automaticSignOut && closeAll())
  appEvents.on('error:maintenance', () =>
    showInAppNotificationWarning(t('common.servererror.notification.service_maintenance')),
  )
}

/** Tells of news while the app is open. Texts are plain text. */
export const InAppNotificationService = {
  start,
  showInAppNotification,
  showInAppNotificationWarning,
  sendWebappNotification,
  withdraw,
}
