import { account } from '@/account'
import { channel } from '@/channel'
import { chat } from '@/chat'
import { document } from '@/document'
import { event } from '@/event'
import { form } from '@/form'
import { group } from '@/group'
import { home } from '@/home'
import { NavigationService } from '@/navigation/NavigationService'
import { notification } from '@/notification'
import { people } from '@/people'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import { installed, type Subject } from '@/shell/Subject'
import { userServices } from '@/shell/subjects'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { ui } from '@/ui'
import { registerDialogs } from '@/ui/modal/ZvModalService'
import { user } from '@/user'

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
  form,
  channel,
  event,
  people,
  home,
]

/** Lets every service register with the update hub and its events, and makes screens and dialogs known. */
export function startSubjects(list = subjects) {
  installed.push(...list)
  for (const { services = [], dialogs = {} } of list) {
    for (const service of services) service.start()
    registerDialogs(dialogs)
  }
  const startOthers = servicesOfUsers(list)
  if (UserService.signedIn()) startOthers()
  ZvUpdateService.onSignInAndSignOut('subjects', startOthers)
  ZvUpdateService.onResumeOrOnline('subjects', startOthers)
}

/** Starts what only users need, once. Whatever can't be loaded is tried again at the next call. */
function servicesOfUsers(list: Subject[]) {
  const waiting = new Set(list.flatMap(({ servicesWhenSignedIn }) => servicesWhenSignedIn ?? []))
  async function start(load: NonNullable<Subject['servicesWhenSignedIn']>) {
    waiting.delete(load)
    try {
      for (const service of await load()) service.start()
    } catch (error) {
      waiting.add(load)
      zvRemoteLogger.error('AppConfig, subjects: Error loading services', error)
    }
  }
  return () => {
    userServices.started = Promise.all([userServices.started, ...[...waiting].map(start)])
  }
}
