import { h } from 'vue'
import { NavigationService } from '@/navigation/NavigationService'
import { t } from '@/shell/languages/texts'
import { AuthDataService } from '@/shell/session/AuthDataService'
import { UserService } from '@/shell/session/UserService'
import { writtenWords } from '@/shell/session/writtenWords'
import { OTHER_OWNERS } from '@/shell/storage/keys'
import { zvStorage } from '@/shell/storage/zvStorage'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { TenantProperties } from '@/tenant/TenantProperties'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { explainSignIn } from '../signin/explainSignIn'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { tenantTokens } from './tenantTokens'

/** The sessions to return to, with the one that the user leaves now. */
function remembered(useremail: string) {
  const { tenantKey = '', tenantName = '' } = TenantConfigurationService.getTenantProperties()
  const others = tenantTokens.of(useremail).filter((entry) => entry.tenantKey !== tenantKey)
  return [...others, { tenantKey, tenantName, useremail, token: UserService.getToken()! }]
}

/**
 * Leaves the present organisation for another one, whose record has been loaded. Until the sign-out is over everything still
 * goes to the old one. A remembered session is used once: when it has ended meanwhile, the password is asked for next time.
 */
export async function switchTenant(record: TenantProperties, useremail: string) {
  const tokens = remembered(useremail)
  const owners = writtenWords.owners()
  await UserService.signOutAndStay() // forgets the stored sessions
  TenantConfigurationService.overwriteTenantProperties(record)
  const known = tokens.find(({ tenantKey }) => tenantKey === record.tenantKey)
  tenantTokens.store(tokens.filter((entry) => entry !== known))
  if (known) UserService.signIn(known.token)
  else await signInWithPassword(record.tenantName ?? '', useremail)
  if (!UserService.signedIn()) return
  zvStorage.set(OTHER_OWNERS, owners) // whoever signs out there leaves no words here either
  NavigationService.navigateToHome()
}

async function signInWithPassword(tenantName: string, useremail: string) {
  const question = () => ['Gib ein Passwort für den Nutzer ', h('b', useremail), ' ein:']
  const { promise } = ZvPopupService.showWithInputField(
    'password',
    t('common.button.yes_change'),
    `Passwort für ${tenantName}`,
    question,
  )
  const password = await promise
  if (!password) return
  try {
    await AuthDataService.signIn(useremail, undefined, password, true)
  } catch (error) {
    void tellWhy(error)
  }
}

function tellWhy(error: unknown) {
  const text = (part: 'title' | 'body') => t(`security.notification.${part}.wrong_password`)
  if (ServerErrorService.unauthorized(error)) return NotificationFactory.error(text('body'), text('title'))
  const message = explainSignIn(error)
  // A locked account is only told beside an input, which is gone.
  return message && ServerErrorService.getStatusCode(error) === 403 && NotificationFactory.error(message)
}
