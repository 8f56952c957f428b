import { account } from '@/account'
import { admin } from '@/admin'
import { calendar } from '@/calendar'
import { channel } from '@/channel'
import { chat } from '@/chat'
import { dispatch } from '@/dispatch'
import { document } from '@/document'
import { event } from '@/event'
import { form } from '@/form'
import { group } from '@/group'
import { home } from '@/home'
import { link } from '@/link'
import { NavigationService } from '@/navigation/NavigationService'
import { notification } from '@/notification'
import { people } from '@/people'
import { place } from '@/place'
import { search } from '@/search'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { installed, type Subject } from '@/shell/Subject'
import { userServices } from '@/shell/subjects'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { ui } from '@/ui'
import { registerDialogs } from '@/ui/modal/ZvModalService'
import { user } from '@/user'
import { visitor } from '@/visitor'

/** Milliseconds in which a screen that is there is drawn. */
const FIRST_FRAME = 50

/** What the app consists of. The services of each may rely on those above it. */
export const subjects: Subject[] = [
  { services: [TenantConfigurationService] },
  account,
  user,
  group,
  document,
  notification,
  chat,
  ui,
  { services: [NavigationService] },
  channel,
  dispatch,
  event,
  form,
  calendar,
  place,
  link,
  people,
  search,
  home,
  admin,
  visitor,
]

/** Lets every service register with the update hub and its events, and makes screens and dialogs known. */
export function startSubjects(list = subjects) {
  installed.push(...list)
  for (const { services = [], dialogs = {} } of list) {
    for (const service of services) service.start()
    registerDialogs(dialogs)
  }
  const startOthers = servicesOfUsers(list)
  const startAll = () => Promise.all(list.map(startOthers))
  const startNow = () => void (userServices.started = startAll())
  if (UserService.signedIn()) userServices.started = theirTurn().then(startAll)
  ZvUpdateService.onSignInAndSignOut('subjects', startNow)
  ZvUpdateService.onResumeOrOnline('subjects', startNow)
  // On a slow line a screen can be there before the services on which it relies.
  router.beforeResolve(async ({ matched }) => {
    const isShown = ({ screens = {} }: Subject) => matched.some(({ name }) => String(name) in screens)
    if (UserService.signedIn()) await Promise.all(list.filter(isShown).map(startOthers))
  })
}

/** The dashboard shows before them, since it needs none; every other screen loads beside them. */
const theirTurn = () =>
  new Promise<void>((resolve) => {
    const stop = router.beforeEach(({ path, name }) => {
      stop()
      if (path !== '/' && name !== 'home.main.dashboard') return resolve()
      const afterFirstFrame = () => setTimeout(resolve, FIRST_FRAME)
      router.isReady().then(afterFirstFrame, afterFirstFrame)
    })
  })

/** Starts what only users need of a subject, once. Whatever can't be loaded is tried again at the next call. */
function servicesOfUsers(list: Subject[]) {
  const starts = new Map<Subject, Promise<void>>()
  const first = list.filter(({ startsFirst }) => startsFirst)
  async function load(subject: Subject) {
    try {
      const services = (await subject.servicesWhenSignedIn?.()) ?? []
      if (services.length && !subject.startsFirst) await Promise.all(first.map(start))
      for (const service of services) service.start()
    } catch (error) {
      starts.delete(subject)
      zvRemoteLogger.error('AppConfig, subjects: Error loading services', error)
    }
  }
  function start(subject: Subject) {
    const started = starts.get(subject) ?? load(subject)
    starts.set(subject, started)
    return started
  }
  return start
}
