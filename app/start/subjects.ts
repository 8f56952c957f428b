import type { RouteRecordNormalized } from 'vue-router'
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
import { rootEvents } from '@/shell/events'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { loadTexts } from '@/shell/languages/texts'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { installed, type LoadServices, type Subject } from '@/shell/Subject'
import { userServices } from '@/shell/subjects'
import { followTaken } from '@/shell/storage/storedState'
import { zvStorage } from '@/shell/storage/zvStorage'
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

/** The dialogs that the subjects bring, which can be opened from everywhere. */
type Rows = typeof import('@/account/dialogs').dialogs &
  typeof import('@/calendar/dialogs').dialogs &
  typeof import('@/channel/dialogs').dialogs &
  typeof import('@/chat/dialogs').dialogs &
  typeof import('@/dispatch/dialogs').dialogs &
  typeof import('@/document/dialogs').dialogs &
  typeof import('@/event/dialogs').dialogs &
  typeof import('@/form/dialogs').dialogs &
  typeof import('@/group/dialogs').dialogs &
  typeof import('@/link/dialogs').dialogs &
  typeof import('@/people/dialogs').dialogs &
  typeof import('@/place/dialogs').dialogs &
  typeof import('@/search/dialogs').dialogs &
  typeof import('@/ui/dialogs').dialogs &
  typeof import('@/user/dialogs').dialogs &
  typeof import('@/visitor/dialogs').dialogs
declare module '@/ui/modal/ZvModalService' {
  interface Dialogs extends Rows {}
}

/** Lets every service register with the update hub and its events, and makes screens and dialogs known. */
export function startSubjects(list = subjects) {
  installed.push(...list)
  for (const { services = [], dialogs = {} } of list) {
    services.forEach(startService)
    registerDialogs(dialogs)
  }
  const { forUsers, forVisitors } = laterServices(list)
  const startAll = () => Promise.all(list.map(forUsers))
  let begin = (_started: Promise<unknown>) => {}
  function startNow() {
    userServices.started = startAll()
    begin(userServices.started)
  }
  // They begin a moment after the sign-in: whoever asks for them right then, as a link does, waits as well.
  rootEvents.on('user:signin', () => void (userServices.started = new Promise((resolve) => (begin = resolve))))
  if (UserService.signedIn()) userServices.started = theirTurn().then(startAll)
  ZvUpdateService.onSignInAndSignOut('subjects', startNow)
  ZvUpdateService.onResumeOrOnline('subjects', startNow)
  // On a slow line a screen can be there before the services on which it relies.
  router.beforeResolve(async ({ matched }) => {
    const isShown = ({ screens = {} }: Subject) => matched.some(({ name }) => String(name) in screens)
    if (UserService.signedIn()) await Promise.all(list.filter(isShown).map(forUsers))
    else if (matched.some(isPublic)) await Promise.all(list.filter(isShown).map(forVisitors))
  })
  // Visitors have their first screen before what else there is for them.
  router.afterEach(({ matched }) => {
    if (UserService.signedIn()) return
    setTimeout(() => {
      loadTexts().catch(() => undefined) // what is opened asks again
      if (matched.some(isPublic)) list.forEach(forVisitors)
    }, FIRST_FRAME)
  })
}

const isPublic = ({ name }: RouteRecordNormalized) => String(name).startsWith('public.')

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

/** Starts a service, without what is stored if it can't take that over. */
function startService(service: { start(): void }) {
  const forgetTaken = followTaken()
  try {
    service.start()
  } catch (error) {
    zvRemoteLogger.error('AppConfig, subjects: Error taking over what is stored', error)
    forgetTaken()
    service.start()
  }
}

/** Starts what a subject has for users or visitors, once. Whatever can't be loaded is tried again at the next call. */
function laterServices(list: Subject[]) {
  const starts = new Map<LoadServices, Promise<void>>()
  const first = list.filter(({ startsFirst }) => startsFirst)
  async function load(subject: Subject, loadServices: LoadServices) {
    try {
      const [services] = await Promise.all([loadServices(), UserService.signedIn() && loadTexts()])
      if (services.length) await zvStorage.loadLate()
      if (services.length && !subject.startsFirst && UserService.signedIn()) await Promise.all(first.map(forUsers))
      services.forEach(startService)
    } catch (error) {
      starts.delete(loadServices)
      zvRemoteLogger.error('AppConfig, subjects: Error loading services', error)
    }
  }
  function start(subject: Subject, services: LoadServices | undefined) {
    if (!services) return Promise.resolve()
    const started = starts.get(services) ?? load(subject, services)
    starts.set(services, started)
    return started
  }
  const forVisitors = (subject: Subject) => start(subject, subject.servicesOfPublicArea)
  const forUsers = (subject: Subject) =>
    Promise.all([forVisitors(subject), start(subject, subject.servicesWhenSignedIn)])
  return { forUsers, forVisitors }
}
