/*
 * Follows an invitation from the filled-in form through the code to the sheet, the shared text and
 * the reminder. Most cases set the organisation's settings first, replace server calls by spies
 * and then call the real functions. Sheets and lists are turned into JSON and searched as text, so
 * an expected string with its quotation marks, such as "NAME", has to match a whole text of the
 * document and not just a part.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { ZvFileSystemService } from '@/document/data/ZvFileSystemService'
import { PdfMakeService } from '@/document/pdf/PdfMakeService'
import { BASE_CONFIG } from '@/shell/config'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { UserService } from '@/shell/session/UserService'
import { subjects } from '@/shell/subjects'
import { AppSystemService } from '@/tenant/AppSystemService'
import { tenant } from '@/tenant/tenantRecord'
import { ZvSocialShareService } from '@/ui/share/ZvSocialShareService'
import * as ZvPhoneNumberService from '@/ui/utilities/ZvPhoneNumberService'
import type { User, UserWrapper } from '@/user/data/User'
import { UserCacheService } from '@/user/data/UserCacheService'
import { UserDataService } from '@/user/data/UserDataService'
import { differenceOf } from '@/user/differenceOf'
import { profileFields } from '../../../backend/tenant/demo/profileFields'
import { RegistrationDataService } from '../registration/RegistrationDataService'
import { hasWayIn, inviteeOf, loadCode } from './codes'
import InviteeCode from './InviteeCode.vue'
import { invitationText } from './invitationText'
import { emptyForm, entryOf } from './inviteeForm'
import { useInviteeSignUpInstructionsController } from './InviteeSignUpInstructionsController'
import { InviteeSignUpInstructionsService } from './InviteeSignUpInstructionsService'
import { codeList, signUpSheet } from './signUpSheet'
import { useSignUpPdfs } from './useSignUpPdfs'

// The expectations compare finished English texts and recognise a phone number, so languages and
// phone data have to be there before the first case.
beforeAll(async () => {
  await ZvLanguageService.start()
  await ZvPhoneNumberService.ready()
})
// Takes back spies only. `tenant.value` and `subjects.group` keep what an earlier test has put
// there, so a case that depends on settings has to call setTenant itself.
beforeEach(() => void vi.restoreAllMocks())

/**
 * What a test passes in comes last and wins: a userDisplayName replaces 'Berg, Anna', and an id
 * replaces 'u1'.
 */
const wrapperOf = (profile: object, user: object = {}) =>
  ({
    user: { id: 'u1', ...user },
    smallProfile: { userDisplayName: 'Berg, Anna', isCreated: true, ...profile },
  }) as UserWrapper

/**
 * The option's id is the field's id with a 1 behind it: field 2 gets option '21', field 3 gets
 * '31'.
 */
const optionField = (customFieldId: number, effect: string) => ({
  customFieldId,
  multiSelectAttributes: [{ multiSelectAttributeId: `${customFieldId}1`, [effect]: true }],
})
/**
 * Replaces the whole record instead of adding to it, so nothing of an earlier call in the same
 * test stays on.
 */
const setTenant = (more: object) =>
  void (tenant.value = {
    primaryColor: '#ffd400',
    secondaryColor: '#0a6c74',
    tenantConfigProfileFieldResponseList: [
      optionField(2, 'executeFunctionSetRoleSuperior'),
      optionField(3, 'executeFunctionEnableFlagCanBeFoundByAllUsers'),
    ] as never,
    ...more,
  })

// In the first row '21' makes a superior and '31' lifts the organisation's default of not being
// searchable. The second shows that '211' doesn't pass for '21'. In the third the same '21' brings
// nothing, because the signed-in user is no admin. The last has no options and keeps the default.
test.each([
  // Options of all fields count, whichever was changed last.
  [{ 2: '21', 3: '31' }, true, true, { superior: true, notSearchable: false }],
  [{ 2: '211', 3: '' }, true, true, { superior: undefined, notSearchable: true }],
  [{ 2: '21' }, true, false, { superior: undefined, notSearchable: true }],
  [{}, false, true, { superior: undefined, notSearchable: false }],
])('options %j bring what belongs to them', (values, userNotSearchable, isAdmin, expected) => {
  setTenant({ userNotSearchable })
  vi.spyOn(UserService, 'hasRoleAdmin').mockReturnValue(isAdmin)
  vi.spyOn(UserService, 'hasRoleSuperior').mockReturnValue(false)
  expect(entryOf({ ...emptyForm(), lastname: ' Berg ', values })).toMatchObject({ alias: 'Berg', ...expected })
})

// An email address serves as the username too, while a phone number fills its own field and leaves
// the username undefined.
test.each([
  ['a@b.example', { username: 'a@b.example', email: 'a@b.example', mobilePhoneNumber: undefined }],
  ['+49 171 3920001', { username: undefined, email: undefined, mobilePhoneNumber: '+49 171 3920001' }],
  ['', { username: undefined, email: undefined, mobilePhoneNumber: undefined }],
])('"%s" as what somebody signs in with', (contact, expected) => {
  setTenant({ smsInvitationEnabled: true })
  expect(entryOf({ ...emptyForm(), contact, lastname: 'Berg' })).toMatchObject(expected)
})

test.each([
  ['whoever may invite acts for the organisation', [], true, 'APP', true],
  ['others as owners of the group', ['ADMIN'], true, 'GROUP', true],
  ['other members remind nobody', ['ADMIN'], false, 'GROUP', false],
])('%s', async (_, inviteNotRegisteredUsersProtection, isCurrentUserGroupOwner, code, canRemind) => {
  // An empty protection list lets this user invite for the organisation. With 'ADMIN' in it, and
  // hasRoleAdmin answering false, the controller falls back to the group. The codes 'APP' and
  // 'GROUP' then tell which of the two was asked.
  setTenant({ inviteNotRegisteredUsersProtection })
  vi.spyOn(UserService, 'hasRoleAdmin').mockReturnValue(false)
  vi.spyOn(RegistrationDataService, 'getInvitationCode').mockResolvedValue({ code: 'APP' })
  subjects.group = { getInvitationCode: () => Promise.resolve({ code: 'GROUP' }) } as never
  const groupWrapper = { group: { id: 'g1' }, isCurrentUserGroupOwner }
  const userWrapper = wrapperOf({ userEmailAddressIsKnown: true })
  const { invitee, mayRemind } = useInviteeSignUpInstructionsController({ userWrapper, groupWrapper }, vi.fn())
  // The controller starts loading without handing out a promise, so the code is there only after
  // the pending ones have settled.
  await flushPromises()
  expect([invitee.value?.code, Boolean(mayRemind.value)]).toEqual([code, canRemind])
})

test('who comes in with a company account gets no code that opens nothing, but a sheet', async () => {
  setTenant({ outboundAuthenticationLoginEnabled: true, outboundAuthenticationUrlAuthorize: 'https://id.example' })
  const asked = vi.spyOn(RegistrationDataService, 'getInvitationCode')
  // This invitee has a code and still the component must not show it. The one further down has
  // none, and loadCode has to return before it asks the server, hence the 0 calls.
  const invitee = inviteeOf(wrapperOf({}), 'ABC123')
  const shown = mount(InviteeCode, { props: { invitee } })
  expect(shown.text()).toBe('Not needed with a company account')
  shown.unmount()
  const later = inviteeOf(wrapperOf({}))
  await loadCode(later)
  expect([asked.mock.calls.length, hasWayIn(later), invitationText()]).toEqual([0, true, 'Invite…'])
})

test('each sheet speaks the language of the person whom it invites', async () => {
  setTenant({})
  vi.spyOn(PdfMakeService, 'init').mockResolvedValue({} as never)
  // Logo and pictures both fail here, and isReady has to become true all the same: a sheet without
  // them is still of use.
  vi.spyOn(PdfMakeService, 'loadTenantLogo').mockRejectedValue(new Error('offline'))
  vi.spyOn(ZvFileSystemService, 'toDataURL').mockRejectedValue(new Error('offline'))
  const open = vi.spyOn(PdfMakeService, 'generateAndOpenPdf').mockResolvedValue()
  const pdfs = useSignUpPdfs()
  await vi.waitFor(() => expect(pdfs.state.isReady).toBe(true))
  // Both people go into one call and come out as two sheets in the same order, German first.
  await pdfs.open(['de', 'en'].map((language) => ({ userWrapper: wrapperOf({}, { language }), code: 'ABC123' })))
  const sheets = open.mock.calls[0]![0].map((sheet) => JSON.stringify(sheet))
  expect(sheets).toEqual([expect.stringContaining('Du bist eingeladen.'), expect.stringContaining('You are invited.')])
})

test('the list of codes tells people of the same name apart', () => {
  const people = ['Berg, Anna', 'Roth, Ida', 'Berg, Anna'].map((userDisplayName, at) => ({
    userWrapper: wrapperOf({ userDisplayName }, { email: `${at}@b.example` }),
    code: `CODE${at}`,
  }))
  const list = JSON.stringify(codeList(people))
  for (const line of [
    '"Berg, Anna · 0@b.example","CODE0"',
    '"Roth, Ida","CODE1"',
    '"Berg, Anna · 2@b.example","CODE2"',
  ])
    expect(list).toContain(line)
})

test.each([
  [false, ['"Berg, Anna · 7"', '"Berg, Anna · 8"']],
  [true, ['"Berg, Anna"', '"Berg, Anna"']],
])('sheets tell two people of the same name apart, but not by a second factor: %s', (multiFactorAuth, names) => {
  setTenant({})
  const [number] = profileFields()
  vi.spyOn(AppSystemService, 'getUserProfileCustomFields').mockReturnValue([{ ...number!, multiFactorAuth }])
  const people = ['7', '8'].map((custom1, at) => ({ id: `u${at}`, custom1 }) as User)
  // Both users count as bearers of the same name, which is what makes the sheet look for a
  // difference. Their custom1 values, 7 and 8, are all that sets them apart.
  vi.spyOn(UserCacheService, 'withName').mockReturnValue(people)
  const sheets = people.map((user) => JSON.stringify(signUpSheet({ userWrapper: wrapperOf({ userId: user.id }) }, {})))
  expect(sheets).toEqual(names.map((name) => expect.stringContaining(name)))
  // Holds in both rows: the second factor is left out on the sheet, not in differenceOf itself.
  expect(differenceOf(wrapperOf({ userId: 'u0' }).smallProfile)).toBe('7') // on the screen it leads nobody in
})

// Goes through three organisations in turn: one with several ways to sign in, one with company
// accounts alone, and one that asks for its key first.
test('a sheet tells the way in that the organisation has', async () => {
  const textOf = (wrapper: UserWrapper) => JSON.stringify(signUpSheet({ userWrapper: wrapper, code: 'ABC123' }, {}))
  setTenant({
    appLoginEnabled: true,
    registrationWithEmailAllowed: true,
    outboundAuthenticationLoginEnabled: true,
    outboundAuthenticationUrlAuthorize: 'https://id.example',
  })
  const anna = { email: 'a@b.example', firstname: 'Anna', lastname: 'Berg' }
  const open = textOf(wrapperOf({ userEmailAddressIsKnown: true }, anna))
  for (const text of [
    '"Hello Anna Berg,"',
    'Tap “Sign in”, “Sign in as external user”, “Create account”, “Do you have an invitation code?” and',
    'a@b.example',
    'APP NAME',
    BASE_CONFIG.settings.appName,
  ])
    expect(open).toContain(text)

  // Members who invite don't get to see the address.
  const byMember = textOf(wrapperOf({ userEmailAddressIsKnown: true }))
  for (const text of ['"NAME"', '"Berg, Anna"']) expect(byMember).toContain(text)

  // The settings for signing in by app and for registering by email are gone with this call, so
  // the code has to vanish from the sheet.
  setTenant({ outboundAuthenticationLoginEnabled: true, outboundAuthenticationUrlAuthorize: 'https://id.example' })
  const atCompany = textOf(wrapperOf({}))
  expect(atCompany).toContain('Tap “Sign in”')
  expect(atCompany).not.toContain('ABC123')

  setTenant({})
  vi.spyOn(BASE_CONFIG, 'features', 'get').mockReturnValue({ ...BASE_CONFIG.features, tenantKeyRequired: true })
  const byKey = textOf(wrapperOf({}))
  for (const text of ['Accept invitation', 'enter Organization ID', 'ORGANIZATION ID', '"NAME"'])
    expect(byKey).toContain(text)

  const share = vi.spyOn(ZvSocialShareService, 'share').mockResolvedValue()
  // Copied before the getter is replaced, so that the other settings keep their values. The key is
  // still required from the step above, which is why the shared text ends with the organisation's
  // name.
  const settings = { ...BASE_CONFIG.settings, serverTenantName: 'harbour' }
  vi.spyOn(BASE_CONFIG, 'settings', 'get').mockReturnValue(settings)
  await InviteeSignUpInstructionsService.shareCode('ABC123')
  expect(share).toHaveBeenCalledWith(`Your registration code for ${settings.appName}: ABC123, Organization ID: harbour`)
})

test.each([
  [false, true],
  [true, false], // nobody can tell then whether it has left a second time
])('of an invitation without an answer: sent before %j, counts as sent %j', async (invitationSent, isSent) => {
  // Status 0 stands for a request that got no answer. If no invitation had been sent before, the
  // reloaded user with invitationSent true proves that this one has left. If one had, the same
  // flag proves nothing and the reminder counts as failed.
  vi.spyOn(RegistrationDataService, 'sendAppInvitationReminder').mockRejectedValue({ status: 0 })
  vi.spyOn(UserDataService, 'loadUser').mockResolvedValue({ invitationSent: true } as User)
  // After a success the service refreshes the cached user without waiting for it, and this keeps
  // that call from the server.
  vi.spyOn(UserCacheService, 'getUser').mockResolvedValue(undefined as never)
  const invitee = wrapperOf({}, { invitationSent })
  expect(await InviteeSignUpInstructionsService.sendAppInvitationReminder(invitee)).toBe(isSent)
})
