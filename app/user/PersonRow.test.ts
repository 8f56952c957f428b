/*
 * Mounts the row of one person and compares its whole text, which is the name with the words about
 * the state right behind it. The avatar is stubbed, so nothing of it gets into that text.
 */
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { beforeAll, expect, test } from 'vitest'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { SmallProfile } from './data/User'
import PersonRow from './PersonRow.vue'

beforeAll(() => ZvLanguageService.start())

/**
 * Without `fields` the profile is undefined, as for somebody who is still to come.
 */
const draw = (fields?: Partial<SmallProfile>, text?: string) =>
  mount(PersonRow, {
    props: { profile: fields && ({ userDisplayName: 'Berg, Anna', ...fields } as SmallProfile), text },
    global: { plugins: [Quasar], stubs: { UserAvatar: true } },
  }).text()

// A deleted account is disabled as well, and still has to read "Deleted" and not "Deactivated".
// With no flag set, the name stands alone.
test.each<[string, Partial<SmallProfile>]>([
  ['Deactivated', { enabled: false, isConfirmed: true }],
  ['Deleted', { enabled: false, deleted: true }],
  ['Registered', { enabled: true, isConfirmed: true }],
  ['Created, not registered', { enabled: true, isCreated: true, userEmailAddressIsKnown: true }],
  ['Created, not registered', { enabled: true, isCreated: true }],
  ['Invitation by SMS still open', { enabled: true, isInvited: true, userPhoneNumberIsKnown: true }],
  ['Invitation still open', { enabled: true, isInvited: true }],
  ['', {}],
])('the state "%s"', (state, fields) => {
  expect(draw(fields)).toBe(`Berg, Anna${state}`)
})

test('a text of the list takes the place of the state, and people who are still to come have none', () => {
  expect(draw({ enabled: true, isConfirmed: true }, 'Added by Tom')).toBe('Berg, AnnaAdded by Tom')
  expect(draw()).toBe('loading…')
})
