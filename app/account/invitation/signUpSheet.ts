import type { Column } from 'pdfmake/interfaces'
import type { PdfElement, PdfImages } from '@/document/pdf/PdfMakeService'
import { BASE_CONFIG, startState } from '@/shell/config'
import { isolated } from '@/shell/languages/isolated'
import { quoted } from '@/shell/languages/quoted'
import { t, type KeyUnder } from '@/shell/languages/texts'
import { hasCompanyAccounts } from '@/tenant/hasCompanyAccounts'
import { lookOf } from '@/tenant/look'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { getWebBaseUrl } from '@/ui/utilities/ownLinks'
import type { UserWrapper } from '@/user/data/User'
import { differenceOf, fullNameOf } from '@/user/differenceOf'
import * as RegistrationService from '../registration/RegistrationService'
import { wayInLabel } from '../switch/wayInLabel'

/** Somebody with the code to sign up with, which company accounts don't need. */
export interface Invitee {
  userWrapper: UserWrapper
  code?: string
}

const GREY = '#6D7173'
const text = (key: KeyUnder<'signupinstructions'>, values?: Record<string, string>) =>
  t(`signupinstructions.${key}`, values)

const dashes = (from: number, to: number, lineColor = GREY, space = 0): PdfElement => ({
  canvas: [{ type: 'line', x1: from, y1: 0, x2: to, y2: 0, dash: { length: 3 }, lineWidth: 1, lineColor }],
  margin: [0, space, 0, space],
})
const row = (columns: Column[], more: object = {}): PdfElement => ({ columns, ...more })
const labels = (...names: string[]) =>
  row(
    names.map((name) => name.toUpperCase()),
    { style: 'accountDetailsField' },
  )

/** What the person signs in with. Without an address or number that the inviter sees, the name tells whose sheet this is. */
function loginOf({ user, smallProfile }: UserWrapper): [label: string, value: string] {
  if (user.email) return [text('email_address'), user.email]
  if (user.mobilePhoneNumber) return [text('mobile_phone_number'), user.mobilePhoneNumber]
  return [t('common.label.name'), fullNameOf(smallProfile, true)]
}

/** Which buttons to tap, from the first screen on, and what to do then. */
function wayIn(code = '') {
  const tenant = TenantConfigurationService.getTenantProperties()
  const first = startState() === 'public.main.start' ? [t('common.button.sign_in')] : []
  if (!RegistrationService.hasPasswords())
    return text('step_three.company_account', { button: quoted(first[0] ?? wayInLabel(tenant, 'outboundLoginLabel')) })
  const pressed = [
    ...first,
    ...(hasCompanyAccounts(tenant) ? [wayInLabel(tenant, 'defaultLoginLabel')] : []),
    ...(tenant.registrationWithEmailAllowed
      ? [t('common.button.create_account'), t('register.label.register_with_code')]
      : [t('common.button.signup_using_code')]),
  ]
  return text('step_three', { buttons: pressed.map(quoted).join(', '), code })
}

/** Three pictures and what to do at each. */
function firstSteps(code: string | undefined, images: PdfImages): PdfElement[] {
  // A pale one, such as yellow, couldn't be read on paper.
  const color = lookOf(TenantConfigurationService.getTenantProperties(), false)['--zv-primary-text']
  const { tenantKeyRequired } = BASE_CONFIG.features
  const picture = (image: string): PdfElement => (images[image] ? { image, fit: [70, 70] } : '')
  return [
    row(['1.', '2.', '3.'], { style: 'field', color, alignment: 'center', margin: [0, 0, 0, 10] }),
    row(['openLink', 'defaultLogo', 'clickCreateAccount'].map(picture), { alignment: 'center' }),
    row(
      [
        { text: [`${text('step_one')}\n`, { text: getWebBaseUrl(true), color }] },
        tenantKeyRequired
          ? text('step_two.tenant_key_required', { tenant_key: t('common.label.tenant_key') })
          : text('step_two.tenant_key_not_required'),
        wayIn(code),
      ],
      { style: 'field', alignment: 'center', margin: [0, 8, 0, 45] },
    ),
  ]
}

/** With a company account nobody needs the code. */
const codeIfNeeded = (column = '') => (RegistrationService.hasPasswords() ? [column] : [])

/** The part that people cut off and keep. */
function accountDetails({ userWrapper, code }: Invitee): PdfElement[] {
  const [login, value] = loginOf(userWrapper)
  const { appName, serverTenantName = '' } = BASE_CONFIG.settings
  const [place, placeName] = BASE_CONFIG.features.tenantKeyRequired
    ? [t('common.label.tenant_key'), serverTenantName]
    : [text('app_name'), appName]
  return [
    { text: text('your_account_details').toUpperCase(), style: 'field', bold: true, margin: [0, 30, 0, 25] },
    labels(login, place),
    row([value, placeName], { style: 'field', margin: [0, 3, 0, 20] }),
    labels(...codeIfNeeded(text('code')), text('web_url')),
    row([...codeIfNeeded(code), getWebBaseUrl(true)], { style: 'field' }),
    { text: text('cut_details'), fontSize: 9, margin: [0, 15, 0, 10] },
    dashes(0, 340, '#F2F2FE'),
  ]
}

/** Badges of the stores that have the app, and who helps. */
function help(images: PdfImages): PdfElement {
  const { supportEmail = '' } = TenantConfigurationService.getTenantProperties()
  const badges = ['appStore', 'playStore'].filter((name) => images[name])
  return row(
    [
      {
        width: '*',
        style: 'field',
        text: supportEmail && [`${text('need_help')} `, { text: supportEmail, bold: true }],
      },
      ...badges.map((image): Column => ({ width: 'auto', stack: [{ image, fit: [90, 90] }], margin: [20, 0, 0, 0] })),
    ],
    { margin: [0, 20, 0, 0] },
  )
}

/** "Anna Berg": names stand the other way round only in lists. */
function greetedAs({ user: { firstname, lastname }, smallProfile }: UserWrapper) {
  return firstname && lastname ? isolated(`${firstname} ${lastname}`) : smallProfile.userDisplayName
}

/** The page that tells one person how to sign up. It isn't torn apart when several follow each other. */
export function signUpSheet(invitee: Invitee, images: PdfImages): PdfElement {
  const { tenantType } = BASE_CONFIG.settings
  return {
    unbreakable: true,
    stack: [
      images.logo ? { image: 'logo', fit: [75, 75], alignment: 'center', margin: [0, 0, 0, 30] } : '',
      { text: text('header'), style: 'header' },
      { text: text('salutation', { name: greetedAs(invitee.userWrapper) }), style: 'field', bold: true },
      {
        text: text('content_paragraph_one', { tenantType: t(`common.label.tenant_type_your_${tenantType}`) }),
        style: 'field',
      },
      { text: text('content_paragraph_two'), style: 'field' },
      { text: text('first_steps_header'), style: 'subHeader' },
      ...firstSteps(invitee.code, images),
      dashes(-100, 800),
      ...accountDetails(invitee),
      help(images),
    ],
  }
}

/** A plain list, one person after the other. Those of the same name are told apart: a code makes somebody who it is for. */
export function codeList(invitees: Invitee[]): PdfElement[] {
  const names = invitees.map(({ userWrapper }) => userWrapper.smallProfile.userDisplayName)
  return invitees.flatMap(({ userWrapper: { user, smallProfile }, code = '' }, index) => {
    const name = names[index]!
    const isShared = names.indexOf(name) !== names.lastIndexOf(name)
    const difference = user.email || user.mobilePhoneNumber || differenceOf(smallProfile, true)
    return [
      row(['Name', 'Code'], { style: 'accountDetailsField' }),
      row([isShared && difference ? `${name} · ${difference}` : name, code], { style: 'field' }),
      dashes(0, 485, GREY, 5),
    ]
  })
}
