import * as errorReporter from '@/shell/errorReporter'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { singleFlight } from '@/shell/singleFlight'
import { ZvLocalSettings } from '@/shell/storage/ZvLocalSettings'
import { markupText } from '@/ui/modal/markupText'
import { reportFailure } from '@/ui/modal/reportFailure'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { sameSession } from '@/shell/session/sameSession'
import type { User, UserWrapper } from './User'
import { UserDataService } from './UserDataService'
import * as userStore from './userStore'

let termsPopup: ReturnType<typeof ZvPopupService.show<boolean>> | undefined

/** The signed-in user, loaded if forced or not yet held. */
export async function getCurrentUser(force = false): Promise<UserWrapper> {
  const held = userStore.current()
  return held && !force ? held : loads.join()
}

const loads = singleFlight((isOver): Promise<UserWrapper> => {
  const asked = userStore.ask()
  return sameSession(UserDataService.loadCurrentUser()).then(
    // An answer that was overtaken gives way to the newer one.
    (user) => (isOver() ? getCurrentUser() : take(user, asked)),
    fail,
  )
})

/** Loads the signed-in user also while an earlier load runs: that one may have been answered before a change. */
export function loadCurrentUser() {
  loads.forget()
  return loads.join()
}

function take(answer: User, asked: number) {
  const wrapper = userStore.setCurrent(answer, asked)
  const { user } = wrapper
  errorReporter.setUser({ id: user.id })
  if (user.outboundAuthenticationEnabled) UserService.markAsOutboundAuthenticationUser()
  void suggestAddress(user)
  void applyLanguage(user)
  void sendTimezone(user)
  return wrapper
}

/** An administrator can have changed the address: the next sign-in suggests the new one. */
async function suggestAddress({ username }: User) {
  const last = await sameSession(ZvLocalSettings.getLastUsedUseremail()).catch(() => undefined)
  if (username && last?.includes('@')) void ZvLocalSettings.setLastUsedUseremail(username)
}

function fail(error: unknown): never {
  const id = UserService.getUserId()
  if (id) errorReporter.setUser({ id })
  reportFailure(error, 'UserCacheService: Error loading current user profile')
  throw error
}

/** The terms are asked for in the user's own language. */
async function applyLanguage({ language }: User) {
  try {
    await sameSession(ZvLanguageService.setLanguageAndNotify(language))
  } catch (error) {
    if (ServerErrorService.requestTimeout(error)) return
    zvRemoteLogger.error('UserCacheService: Error switching to the language of the current user', error)
  }
  if (userStore.current()?.user.tosRequired) await askForTerms()
}

/** Only the button accepts the terms. Whoever can't be heard by the server is asked again with the next load. */
async function askForTerms() {
  if (termsPopup || isLegalText(router.currentRoute.value)) return
  termsPopup = ZvPopupService.show<boolean>(
    t('common.tos.popup.title.accept_tos'),
    markupText('common.tos.popup.body.accept_tos'),
    {
      buttons: [{ text: t('common.button.accept'), isMain: true, onTap: () => true }],
      cssClass: 'tos-confirm-popup',
    },
  )
  const accepted = await termsPopup
  termsPopup = undefined
  const wrapper = userStore.current()
  if (!accepted || !wrapper) return
  try {
    await UserDataService.acceptTosVersion(wrapper.user.tosVersion)
    wrapper.user.tosRequired = false
    userStore.changed(wrapper)
  } catch (error) {
    zvRemoteLogger.error('UserCacheService: Error accepting the terms of service', error)
  }
}

const isLegalText = ({ name }: { name?: unknown }) => String(name).startsWith('show_legal_')

/** The popup links the legal texts: it makes room while one is read, and comes back afterwards. */
export function start() {
  router.afterEach((to, from) => {
    if (isLegalText(to)) termsPopup?.close()
    else if (isLegalText(from) && userStore.current()?.user.tosRequired) void askForTerms()
  })
}

async function sendTimezone({ timezone }: User) {
  const own = Intl.DateTimeFormat().resolvedOptions().timeZone
  if (!own || own === timezone) return
  try {
    await UserDataService.setTimezone(own)
  } catch (error) {
    reportFailure(error, 'UserCacheService: Error sending device timezone to server')
  }
}

export function forget() {
  loads.forget()
  termsPopup?.close()
}
