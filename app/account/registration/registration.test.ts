/*
 * Checks the way into an organisation: which addresses and codes are accepted, what the requests
 * carry, when signing in asks first, and what a late answer may still change. The services are
 * mostly cut off by spies, and the tests look at the recorded calls or the returned values. Spies
 * are taken back before each test, but `tenant.value`, `Config` and the functions assigned to
 * `ZvModalService` are not, so a test that depends on these has to set them itself. Controllers
 * run inside a small mounted app, which can be unmounted to play somebody leaving the screen.
 */
import { beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { createApp } from 'vue'
import { NavigationService } from '@/navigation/NavigationService'
import { Config } from '@/shell/config'
import { http } from '@/shell/http/http'
import { UserService } from '@/shell/session/UserService'
import { ZvLocalSettings } from '@/shell/storage/ZvLocalSettings'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { tenant } from '@/tenant/tenantRecord'
import { later } from '@/testing/later'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { askBeforeReload } from '@/ui/utilities/leaveWarning'
import * as ZvPhoneNumberService from '@/ui/utilities/ZvPhoneNumberService'
import {
  zvCheckEmailOrPhoneNumber,
  zvCheckEmailOrPhoneNumberWithWhitelist,
  zvEmailRegexp,
} from '@/ui/utilities/addressErrors'
import { UserDataService } from '@/user/data/UserDataService'
import { useForgotpasswordStartController } from '../password/ForgotpasswordStartController'
import { useRegisterstartController } from '../register/RegisterstartController'
import { useStartController } from '../start/StartController'
import { plainCode } from './records'
import { RegistrationDataService } from './RegistrationDataService'
import * as RegistrationService from './RegistrationService'
import { newAddressTexts } from './addressTexts'
import { suggestAddress } from './suggestAddress'
import { answerWith } from '@/testing/answerWith'

// Without this a faked `signedIn` would reach the sign-in tests after it. `void` keeps the hook
// from returning a value, since Vitest takes a returned function for a cleanup.
beforeEach(() => void vi.restoreAllMocks())

describe('addresses', () => {
  // Phone numbers can be judged once the numbering plans are loaded, so the whole group waits for
  // them.
  beforeAll(() => ZvPhoneNumberService.ready())
  test('the check for e-mail addresses alone', () => {
    // `true` means the error applies, not that the pattern matches: an empty field and a valid
    // address have none, a phone number has.
    expect(['', 'Mara@Demo.Example', '+49 171 3920001'].map((value) => zvEmailRegexp(value).email)).toEqual([
      false,
      false,
      true,
    ])
  })

  // The checks return an object of flags by error name. This keeps the names whose flag is set, so
  // an empty list means that the value is accepted.
  const wrong = (errors: object) =>
    Object.entries(errors)
      .filter(([, isWrong]) => isWrong)
      .map(([key]) => key)

  // The same landline number is refused by default and accepted with `allowFixedLine`. With
  // `excludePhone` the error is named `email`, as a phone number is then no valid answer at all.
  // Empty input is no error here.
  test.each([
    ['', {}, []],
    ['Mara@Demo.Example', {}, []],
    ['mara @demo.example', {}, ['email_or_phone_number']],
    ['mara@demo', {}, ['email_or_phone_number']],
    ['a@b@demo.example', {}, ['email_or_phone_number']],
    ['+49 171 3920001', {}, []],
    ['+49 30 901820', {}, ['email_or_phone_number']],
    ['+49 30 901820', { allowFixedLine: true }, []],
    ['+49 171 3920001', { excludePhone: true }, ['email']],
  ])('%s %j', (value, options, errors) => {
    expect(wrong(zvCheckEmailOrPhoneNumber(value, options))).toEqual(errors)
  })

  test('the whitelist of the organisation in use binds members, not those who invite them', () => {
    const check = (value: string) => wrong(zvCheckEmailOrPhoneNumberWithWhitelist(value))
    const isAdmin = vi.spyOn(UserService, 'hasRoleAdmin').mockReturnValue(false)
    // The pattern concerns addresses alone: the phone number below passes although it cannot
    // match.
    tenant.value = { emailWhitelistRegex: '@one\\.example$' }
    expect([check('a@one.example'), check('a@two.example'), check('+49 171 3920001')]).toEqual([
      [],
      ['email_whitelist'],
      [],
    ])
    tenant.value = { emailWhitelistRegex: '@two\\.example$' }
    expect(check('a@two.example')).toEqual([])
    expect(wrong(newAddressTexts('a@one.example', false))).toEqual(['email_whitelist'])
    // The third argument lifts the whitelist for the address that was refused one line above.
    expect(wrong(newAddressTexts('a@one.example', false, true))).toEqual([])
    isAdmin.mockReturnValue(true)
    expect(check('a@one.example')).toEqual([])
  })

  // A swap of neighbours counts as one slip, so `gmial.com` becomes `gmail.com`, and the part
  // before the @ keeps its capitals. `yahoo.ca` is two slips from `yahoo.com`, which would be near
  // enough for a correction; it stays because country domains are let through first. `harbour.co`
  // stays because endings of two letters are not repaired, while `co.ku` is one swap from `co.uk`.
  test.each([
    ['Mara.Lindt@gmial.com', 'Mara.Lindt@gmail.com'],
    ['mara@gmail.con', 'mara@gmail.com'],
    ['mara@hotnail.com', 'mara@hotmail.com'],
    ['mara@gmail.com', undefined],
    ['mara@yahoo.ca', undefined],
    ['mara@gmx.at', undefined],
    ['mara@hotmial.es', 'mara@hotmail.es'],
    ['mara@harbour.con', 'mara@harbour.com'],
    ['mara@harbour.co.ku', 'mara@harbour.co.uk'],
    ['mara@mail.harbour.com', undefined],
    ['mara@harbour.co', undefined],
    ['mara@harbour.bio', undefined],
    ['mara@demo.example', undefined],
    ['mara', undefined],
  ])('%s: did you mean %s', (typed, meant) => expect(suggestAddress(typed)).toBe(meant))
})

test('requests carry what the server tells them apart by', async () => {
  const post = vi.spyOn(http, 'post').mockResolvedValue(answerWith())
  await RegistrationDataService.createRegistration(undefined, '+491713920001', 'de')
  await RegistrationDataService.confirmCode('ABC123')
  const [[createUrl, registration], [confirmUrl, confirmation]] = post.mock.calls as unknown as [
    [string, object],
    [string, object],
  ]
  expect(createUrl).toMatch(/registration\/v1$/)
  // Compared as text because `toEqual` overlooks keys that are undefined: the missing user name
  // must not appear in the request.
  expect(JSON.stringify(registration)).toBe('{"mobilePhoneNumber":"+491713920001","language":"de"}')
  expect(confirmUrl).toMatch(/registration\/v1\/confirmation\/code$/)
  // Without a second factor the list still has one entry, which is null.
  expect(confirmation).toEqual({ code: 'ABC123', multiFactorAuth: [null] })
})

// The zero-width space U+200B is not matched by `\s`; it goes because `plainCode` also removes
// format characters (`\p{Cf}`).
test('a code keeps its small letters, which can be others than capitals, and loses its blanks', () =>
  expect(plainCode(' aB3 dE9\u200B')).toBe('aB3dE9'))

test('a code from paper counts as it looks, whatever keyboard has typed it', () => {
  // The Cyrillic Х and У become Latin by the table of look-alikes. The Arabic digit two lies
  // outside the range of that step and is already turned into 2 by `plainSigns`.
  expect(plainCode('Х66У\u0662R')).toBe('X66Y2R')
  // The table holds capitals, so small Cyrillic letters come out as Latin capitals: н gives H and
  // р gives P. Ж has no Latin twin and stays as typed.
  expect(plainCode('нрΖЖ')).toBe('HPZЖ')
})

test('a registration by phone keeps the address of the last sign-in', async () => {
  const remember = vi.spyOn(ZvLocalSettings, 'setLastUsedUseremail')
  // There is no `username` here, and storing its absence would wipe the remembered address.
  const details = { id: 'r1', emailExists: false, mobilePhoneNumberExists: true }
  const confirm = vi.spyOn(RegistrationDataService, 'confirmCode').mockResolvedValue(details)
  await RegistrationService.confirmCode('ABC123')
  expect(remember).not.toHaveBeenCalled()
  // The same details with a user name: that alone decides whether something is remembered.
  confirm.mockResolvedValue({ ...details, username: 'eva@demo.example' })
  await RegistrationService.confirmCode('ABC123')
  expect(remember).toHaveBeenCalledWith('eva@demo.example')
})

test('the sign-in button leads home while the first screen of a new session loads', async () => {
  vi.spyOn(UserService, 'signedIn').mockReturnValue(true)
  const goHome = vi.spyOn(NavigationService, 'navigateToHome').mockReturnValue(undefined)
  await RegistrationService.handleSignIn()
  expect(goHome).toHaveBeenCalledOnce()
})

test('a visitor is asked before the sign-in takes what they have written and not sent', async () => {
  let isWritten = true
  // `askBeforeReload` returns the function that ends it, which runs when this test is over. The
  // condition is read anew at each question, so changing `isWritten` is enough below.
  onTestFinished(askBeforeReload(() => isWritten))
  const ask = vi.spyOn(ZvPopupService, 'confirm').mockResolvedValue(false)
  const open = vi.fn<() => Promise<undefined>>(async () => undefined)
  // Assigned, not spied on, so `restoreAllMocks` does not put the former function back.
  ZvModalService.showSwitchDialog = open
  await RegistrationService.handleSignIn()
  // The answer is no, so one question was asked and no dialog opened.
  expect([ask, open].map(({ mock }) => mock.calls.length)).toEqual([1, 0])
  isWritten = false
  await RegistrationService.handleSignIn()
  // The counts add up over the test: still the one question from before, and now the dialog.
  expect([ask, open].map(({ mock }) => mock.calls.length)).toEqual([1, 1])

  // The company's page lies over the installed app, and no browser asks.
  isWritten = true
  tenant.value = { outboundAuthenticationLoginEnabled: true, outboundAuthenticationUrlAuthorize: 'https://one.example' }
  Config.IsBuildTargetBrowser = false
  // Both are module state that outlives the test, so they are put back by hand, also when an
  // expectation fails.
  onTestFinished(() => void ([tenant.value, Config.IsBuildTargetBrowser] = [{}, true]))
  await RegistrationService.handleSignIn()
  expect(ask).toHaveBeenCalledTimes(2)
})

test('of two second factors the later one counts, and none that is switched off, unless the server asks for it', () => {
  const field = (customFieldId: number, position: number, enabled = true) => ({
    customFieldId,
    position,
    enabled,
    multiFactorAuth: true,
    names: { en: `Field ${customFieldId}` },
  })
  // Field 4 at position 2 wins over field 7 at position 1. Field 8 has the highest position but is
  // switched off, so it must not win.
  tenant.value = { tenantConfigProfileFieldResponseList: [field(4, 2), field(7, 1), field(8, 3, false)] as never }
  expect(RegistrationService.getTwoFactorAuthDetails()).toEqual({
    twoFactorAuthRequired: true,
    twoFactorAuthCustomFieldId: 4,
    twoFactorAuthPlaceholder: 'Field 4',
  })
  tenant.value = { tenantConfigProfileFieldResponseList: [field(8, 3, false)] as never }
  expect(RegistrationService.getTwoFactorAuthDetails()).toEqual({})
  // `true` stands for the server's demand, and then the switched-off field counts after all.
  expect(RegistrationService.getTwoFactorAuthDetails(true)).toMatchObject({ twoFactorAuthCustomFieldId: 8 })
  tenant.value = {}
  // Even on demand nothing can be named when the organisation has no such field.
  expect(RegistrationService.getTwoFactorAuthDetails(true)).toEqual({})
})

describe('on a slow line', () => {
  /** A screen with this controller, without its fields. */
  function open<Controller extends object>(use: () => Controller) {
    let controller!: Controller
    // Mounting runs `setup` at once, so `controller` is set before it is returned, and its
    // lifecycle hooks find a component to belong to. The render function draws nothing.
    const screen = createApp({ setup: () => ((controller = use()), () => undefined) })
    screen.mount(document.createElement('div'))
    // `leave` is added to the controller itself, not to a copy, so that what a test writes to its
    // fields reaches the controller.
    return Object.assign(controller, { leave: () => screen.unmount() })
  }

  test('whoever has left the registration for something else is not called back', async () => {
    const answer = later<Awaited<ReturnType<typeof RegistrationDataService.confirmCode>>>()
    vi.spyOn(RegistrationDataService, 'confirmCode').mockReturnValue(answer.promise)
    const goOn = vi.fn<() => Promise<null>>(async () => null)
    ZvModalService.showRegisterFinishProfile = goOn
    // Two registrations wait for the same answer. The one that stays open shows that the answer
    // does lead on; without it the test would also pass if nothing happened.
    const registrations = [1, 2].map(() => open(() => useRegisterstartController({ optionalCode: 'ABC123' }, () => {})))
    const sent = registrations.map(({ sendCode }) => sendCode())
    // Both requests have to be out before one screen is left, or its request might not have been
    // sent at all.
    await vi.waitFor(() => expect(RegistrationDataService.confirmCode).toHaveBeenCalledTimes(2))
    registrations[0]!.leave()
    answer.resolve({ id: 'r1', emailExists: true, mobilePhoneNumberExists: false })
    await Promise.all(sent)
    await vi.waitFor(() => expect(goOn).toHaveBeenCalled())
    // The wait above ends at the first call, and this makes sure that the abandoned registration
    // has not added a second.
    expect(goOn).toHaveBeenCalledOnce()
  })

  // The table holds functions that open the screens, so each controller is created inside its own
  // test, after the spies are in place.
  test.each([
    ['registration', () => open(() => useRegisterstartController({}, () => {})), 'signUpUsingEmailOrPhoneNumber'],
    ['password reset', () => open(() => useForgotpasswordStartController({}, () => {})), 'sendPasswordResetLink'],
  ] as const)(
    '%s: the message is said to be where it was sent, not at what was typed since',
    async (_, start, send) => {
      const answer = later<never>()
      const request = vi.spyOn(RegistrationDataService, 'createRegistration').mockReturnValue(answer.promise)
      const reset = vi.spyOn(UserDataService, 'requestNewPassword').mockReturnValue(answer.promise)
      const screen = start() as ReturnType<typeof start> & Record<typeof send, () => Promise<void>>
      screen.useremailOrPhoneNumber = 'eva@demo.example'
      const sending = screen[send]()
      // Each screen uses one of the two requests, so their calls are counted together. Once it is
      // out, the address is fixed and the field can change.
      await vi.waitFor(() => expect([...request.mock.calls, ...reset.mock.calls]).toHaveLength(1))
      screen.useremailOrPhoneNumber = 'else@demo.example'
      answer.resolve(undefined as never)
      await sending
      expect([screen.panel, screen.sentTo]).toEqual(['sent', 'eva@demo.example'])
    },
  )

  test('the record of the last organisation leaves the name that is being typed', () => {
    const colours = { primaryColor: '#0a6c74', secondaryColor: '#b4532a' }
    const arrive = (tenantName: string) =>
      TenantConfigurationService.overwriteTenantProperties({ ...colours, tenantKey: 'last', tenantName })
    const { tenantName } = open(useStartController)
    // Nobody has typed yet, so the field follows the record, even to a new name. The calls are not
    // awaited: the field has to change at once.
    arrive('last')
    arrive('renamed')
    expect(tenantName.value).toBe('renamed')
    // From here the field differs from what the record last put in, so the next record must leave
    // it alone.
    tenantName.value = 'wan'
    arrive('last')
    expect(tenantName.value).toBe('wan')
  })
})
