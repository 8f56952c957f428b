/*
 * Checks the rules behind the administrators' settings screens: what counts as changed, how the
 * edits of two administrators are merged, which colours follow from the primary one, which values
 * are refused, and when strangers are asked about. These cases call the functions directly with
 * small records. The last ones mount a form through openScreen, end its session and open a second
 * form. The two forms share nothing but zvStorage, so whatever the second one shows must have been
 * stored by the first.
 */
import { describe, expect, it, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import { appEvents } from '@/shell/events'
import { writtenWords } from '@/shell/session/writtenWords'
import { zvStorage } from '@/shell/storage/zvStorage'
import { changesOf } from '@/tenant/tenantChanges'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { TenantProperties } from '@/tenant/TenantProperties'
import { useForm } from '@/ui/blocks/form'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { askToOpen } from './askToOpen'
import { colorScheme, generatedColors } from './design/colorGeneration'
import { errorsOf, numberOf } from './generalErrors'
import { mergeSettings } from './mergeSettings'
import { settingsOf, signInFormOf } from './sign-in/companySignIn'
import { ofSettings, useTenantForm } from './useTenantForm'

it('finds what was changed, and what was taken away', () => {
  // The two locks are different objects with equal content, so the comparison has to go into them.
  // An emptied list counts as a change of its own.
  const before = { title: 'A', lock: { on: true }, phone: '1', list: ['ADMIN'] }
  expect(changesOf<object>(before, { title: 'B', lock: { on: true }, list: [] })).toEqual({
    title: 'B',
    phone: undefined,
    list: [],
  })
})

it('of the screen lock and the background colours both changes of two administrators hold', () => {
  const record = (mandatoryEnabled: boolean, mandatoryAfter: number, colors: string[] = []) => ({
    biometricLock: { mandatoryEnabled, mandatoryAfter, backupWithCodeEnabled: true },
    backgroundColorScheme: colors,
  })
  const [red, blue] = ['#ff0000', '#0000ff']
  // Place 0 was not touched (empty before and after), so it takes the newest red. Place 1 was set
  // to red by this administrator and wins over the empty one. Place 2 exists only in the newest
  // list and stays blue. Of the lock, the switch comes from the edit and the 900 from the newest
  // record.
  expect(mergeSettings(record(false, 60), record(true, 60, ['', red]), record(false, 900, [red, '', blue]))).toEqual(
    record(true, 900, [red, red, blue]),
  )
})

describe('colours made of the primary one', () => {
  it('are safe on every screen, and stay grey when it is', () => {
    for (const color of ['#0a6c74', '#ffffff', '#000000', '#e2793b']) {
      // Three hues with four shades each make twelve. generatedColors picks from them by index, so
      // their number and order matter.
      expect(colorScheme(color)).toHaveLength(12)
      for (const made of colorScheme(color)) expect(made).toMatch(/^#(00|33|66|99|cc|ff){3}$/)
    }
    // A grey has a saturation of 0, which must stay 0 in each shade. The pattern therefore asks
    // for the same two digits in all three channels.
    for (const made of colorScheme('#808080')) expect(made).toMatch(/^#(..)\1\1$/)
  })

  it('leave the others to follow', () => {
    const { secondaryColor, warningColor, ...rest } = generatedColors('#0a6c74')
    expect(secondaryColor).toBe(warningColor)
    // The key has to be there with undefined as its value: when the result is assigned to the
    // form, it clears a colour that was set earlier. The primary colour has no key at all, so the
    // one being typed is not overwritten.
    expect(rest).toMatchObject({ noticeColor: expect.stringMatching(/^#f/), primaryColorLight: undefined })
    expect(rest).not.toHaveProperty('primaryColor')
  })
})

it.each([
  [{ title: 'A' }, 'title'],
  [{ docURL: 'www.example.com' }, 'docURL'],
  [{ docURL: 'javascript:alert(1)' }, 'docURL'],
  [{ supportEmail: 'support' }, 'supportEmail'],
  [{ emailWhitelistRegex: '(' }, 'emailWhitelistRegex'],
  [{ emailWhitelistRegex: 'gmx.de, web.de' }, 'emailWhitelistRegex'],
  [{ emailWhitelistRegex: 'gmx.de web.de' }, 'emailWhitelistRegex'],
  [{ maxMembersInRapidGroup: 1 }, 'maxMembersInRapidGroup'],
  [{ maxMembersInRapidGroup: 1000 }, 'maxMembersInRapidGroup'],
  [{ maxMembersInRapidGroup: numberOf('8-') }, 'maxMembersInRapidGroup'],
])('%o is not saved', (changes, wrong) => {
  // Commas and blanks are right within [...] and {...}, and the blank at the end is trimmed before
  // the check. So this pattern passes, while "gmx.de, web.de" fails although it would compile as
  // an expression.
  const emailWhitelistRegex = '^[^@,; ]+@(a|b)\\.[a-z]{2,4}$ '
  const right = { title: 'App', docURL: 'https://example.com', appInfosUrl: 'https://example.com', emailWhitelistRegex }
  // Each field has an object of checks, with false for those that passed. A field counts as wrong
  // as soon as one of its checks holds a text.
  const wrongIn = (record: object) =>
    Object.entries(errorsOf(record)).flatMap(([name, errors]) => (Object.values(errors).some(Boolean) ? [name] : []))
  // The record has to pass as it stands; otherwise the field named below could be wrong for
  // another reason than the change.
  expect(wrongIn(right)).toEqual([])
  expect(wrongIn({ ...right, ...changes })).toEqual([wrong])
})

/**
 * Addresses are still limited by a pattern here, but whoever has a phone number can register. It
 * serves both as the edited settings and as those from before.
 */
const numbersToo = { emailWhitelistRegex: '@a', smsSelfRegistrationEnabled: true }
it.each([
  ['empties the pattern', { emailWhitelistRegex: '@a' }, {}, true],
  [
    'empties it where people need an invitation',
    { emailWhitelistRegex: '@a' },
    { registrationWithEmailAllowed: false },
    false,
  ],
  ['takes another one', { emailWhitelistRegex: '@a' }, { emailWhitelistRegex: '@b' }, false],
  ['needs no invitation any more', { registrationWithEmailAllowed: false }, {}, true],
  ['lists addresses, but lets in every number', { registrationWithEmailAllowed: false }, numbersToo, true],
  ['lets numbers in, too', { emailWhitelistRegex: '@a' }, numbersToo, true],
  ['empties the pattern where numbers come in', numbersToo, { smsSelfRegistrationEnabled: true }, true],
  ['lets numbers in, too, where every address can come', {}, { smsSelfRegistrationEnabled: true }, false],
  ['changes something else', {}, { title: 'B' }, false],
])('an administrator who %s is asked whether strangers may come: %#', (_what, before, edited, isAsked) => {
  const ask = vi.spyOn(ZvPopupService, 'confirm').mockResolvedValue(false)
  const tenant = vi.spyOn(TenantConfigurationService, 'getTenantProperties')
  // The case comes after the default, so it can forbid registration by email. The edited settings
  // below are built in the same way.
  tenant.mockReturnValue({ registrationWithEmailAllowed: true, ...before })
  // Nothing is awaited: the question has to be put before askToOpen first gives up control, or the
  // count in the next line would still be 0.
  void askToOpen({ registrationWithEmailAllowed: true, ...edited })
  expect(ask.mock.calls).toHaveLength(isAsked ? 1 : 0)
  // Without this the next case would go on with the same spies and count calls that are not its
  // own.
  vi.restoreAllMocks()
})

it('sends the secret of the company sign-in only when one was typed', () => {
  const form = signInFormOf({ outboundAuthenticationTenantId: 'directory' })
  expect(settingsOf(form)).toMatchObject({ cloud: 'global', tenantId: 'directory' })
  // An empty text means typed and taken back. The key itself must be missing, not just empty.
  expect(settingsOf({ ...form, clientSecret: '' })).not.toHaveProperty('clientSecret')
  expect(settingsOf({ ...form, clientSecret: 'x' })).toHaveProperty('clientSecret', 'x')
})

/** A screen with settings, of which the end of the session or of the browser leaves only what is stored. */
function openScreen(isKept = true, record: TenantProperties = {}) {
  // Filled by setup, which runs while the app is mounted below; it can be used from then on.
  let form!: ReturnType<typeof useTenantForm<TenantProperties>>
  const app = createApp({
    setup() {
      // The record given here takes the place of the one that is held, so a test decides what the
      // "server" has when the screen opens.
      form = useTenantForm(useForm(), { ...ofSettings, of: () => ofSettings.of(record), isKept })
      return () => null
    },
  })
  app.mount(document.createElement('div'))
  const close = () => app.unmount()
  function endSession({ isKilled = false } = {}) {
    // The event has to come before the screen is closed, as the form stores its content in answer
    // to it. A killed browser sends none, and then only what was stored while typing counts.
    if (!isKilled) appEvents.send('close-all-modals', { automaticSignOut: true })
    close()
    // Leaves what a real storage would give back: copies without any tie to the old form, and no
    // keys whose value is undefined.
    for (const [key, value] of Object.entries(zvStorage.p)) zvStorage.p[key] = JSON.parse(JSON.stringify(value))
  }
  return { form, close, endSession }
}

it.each([
  ['are there again', true],
  ['are stored nowhere where they can be secret', false],
])('settings that are being typed when the session ends %s', (_what, isKept) => {
  writtenWords.belongTo('u1')
  const { form, endSession } = openScreen(isKept)
  // No tick passes before the session ends, so the watcher of the form has not run yet. What is
  // stored comes from the event alone.
  form.copy.value.title = 'Harbour'
  endSession()
  // Looks through the whole storage, not just the entry of the form, so a secret would be found
  // wherever it was written.
  expect(JSON.stringify(zvStorage.p).includes('Harbour')).toBe(isKept)
  const again = openScreen(isKept)
  expect(again.form.copy.value.title === 'Harbour').toBe(isKept)
  again.form.cancel()
  again.close()
})

it('settings that are being typed outlive a killed browser, unless they were dropped', async () => {
  writtenWords.belongTo('u1')
  const { form, endSession } = openScreen()
  form.copy.value.title = 'Harbour'
  // Lets the deep watcher of the form run. It is the only one to store the title here, since a
  // killed browser sends no event.
  await nextTick()
  endSession({ isKilled: true })
  const again = openScreen()
  expect(again.form.copy.value.title).toBe('Harbour')
  again.form.cancel()
  // No tick is needed this time: cancel stores the dropped state itself before it returns.
  again.endSession({ isKilled: true })
  expect(openScreen().form.copy.value.title).toBeUndefined()
})

it('settings that outlive a session undo nothing that others have saved meanwhile, and stay taken off', () => {
  writtenWords.belongTo('u1')
  const [red, blue] = ['#ff0000', '#0000ff']
  const record = { warningColor: red, backgroundColorScheme: [red, red] }
  const { form, endSession } = openScreen(true, record)
  Object.assign(form.copy.value, { warningColor: undefined, backgroundColorScheme: [blue, red] })
  endSession()
  const { copy } = openScreen(true, { ...record, backgroundColorScheme: [red, blue] }).form
  // The administrator changed place 0 from red to blue, and somebody else place 1, so both end up
  // blue. The warning colour was taken off; the red that the newer record still has must not bring
  // it back.
  expect(copy.value).toEqual({ warningColor: undefined, backgroundColorScheme: [blue, blue] })
})
