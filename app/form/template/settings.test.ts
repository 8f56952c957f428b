/*
 * Checks the rules by which template settings are opened, changed and closed again. Most tests
 * build settings from a default form template, change them in place as a dialog would, and look at
 * what closing makes of them or at what a single check answers. The settings are plain mutable
 * objects, so each test opens its own.
 */
import { expect, test, vi } from 'vitest'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { FlowType, FormRecipientList } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'
import { isReadyForVisitors } from './publicArea'
import {
  closeSettings,
  isHiddenFrom,
  mayBeHidden,
  mayLoseForms,
  openSettings,
  prepareFlow,
  removeMailList,
  nameErrors,
  newList,
} from './settings'

const people = (...userIds: string[]): FormRecipientList => ({
  title: { en: 'Team' },
  restriction: { userIds, userGroupIds: [], emails: [] },
})
const mail = (address: string): FormRecipientList => ({
  title: { en: 'Office' },
  restriction: { userIds: [], userGroupIds: [], emails: [address] },
})
const open = (flowType: FlowType, recipients: Record<string, FormRecipientList[]> | null) =>
  openSettings({ ...FormCacheService.getDefaultConfigForNewTemplate('form'), flowType, recipients })

// Each row gives the flow before, the flow after, the recipients at the start and those expected
// at the end. In the second row, going from LEVEL_TWO to LEVEL_ONE keeps L1 and drops L2; in the
// third, the address also loses its leading space.
test.each<[string, FlowType, FlowType, Record<string, FormRecipientList[]> | null, unknown]>([
  ['nobody is named', 'LEVEL_ONE', 'LEVEL_ONE', null, null],
  ['one step less', 'LEVEL_TWO', 'LEVEL_ONE', { L1: [people('u1')], L2: [people('u2')] }, { L1: [people('u1')] }],
  [
    'now by mail',
    'LEVEL_ONE',
    'LEVEL_ZERO',
    { L1: [people('u1')], CONFIRM: [mail(' a@b.example')] },
    { CONFIRM: [mail('a@b.example')] },
  ],
  [
    'no longer by mail',
    'LEVEL_ZERO',
    'LEVEL_ONE',
    { CONFIRM: [people('u1')] },
    { CONFIRM: [{ restriction: people('u1').restriction }] },
  ],
])('recipients that stay when the flow changes: %s', (_, before, after, recipients, kept) => {
  const settings = open(before, recipients)
  // The new flow has to be set first, because prepareFlow gets nothing but the settings to work
  // from.
  settings.flowType = after
  prepareFlow(settings)
  expect(closeSettings(settings)).toMatchObject({ recipients: kept, selectRestriction: null, startRestriction: null })
  // toMatchObject tolerates additional keys within recipients, so the stages are compared on their
  // own: a leftover L2 would fail here. Null counts as no stages.
  expect(Object.keys(closeSettings(settings).recipients ?? {})).toEqual(Object.keys(kept ?? {}))
})

test('who sees all answers still does when the first address is taken off', () => {
  const settings = open('LEVEL_ZERO', { CONFIRM: [mail('a@b.example'), mail('b@b.example')] })
  settings.recipients.CONFIRM![0]!.restriction.userIds.push('u1')
  removeMailList(settings.recipients.CONFIRM!, 0)
  const restriction = { userIds: ['u1'], emails: ['b@b.example'] }
  expect(closeSettings(settings).recipients!.CONFIRM).toMatchObject([{ restriction }])
})

const those = (userIds: string[], ...userGroupIds: string[]) => ({ userIds, userGroupIds })

// A restriction without users and groups means everybody. The fifth value is the answer of
// mayBeHidden and equals the fourth unless given. Only the last row differs: u2 isn't named, but
// could belong to ug1, so the template may be hidden without being so for certain.
test.each([
  ['somebody else may send it', those(['u1', 'u2']), those(['u1']), true],
  ['a user group may send it', those([], 'ug1'), those(['u1']), true],
  ['the same people see it', those(['u1']), those(['u1', 'u2']), false],
  ['everybody who sees it may send it', those([]), those(['u1']), false],
  ['everybody sees it', those(['u2']), those([]), false],
  ['a user group sees it, perhaps with them', those(['u2']), those(['u1'], 'ug1'), false, true],
])('whether a template is hidden from those who are to send it: %s', (_, senders, seeing, hidden, perhaps = hidden) => {
  expect([isHiddenFrom(senders, seeing), mayBeHidden(senders, seeing)]).toEqual([hidden, perhaps])
})

test('of a form that only visitors are offered, recipients find nothing again', () => {
  const settings = open('LEVEL_ONE', { L1: [people('u1')] })
  settings.selectRestriction = people('u1').restriction
  expect(mayLoseForms(settings)).toBe(false)
  // The restriction on who sees the template isn't enough by itself; the answer turns only once
  // the internal area is switched off.
  settings.config.activeInInternalArea = false
  expect(mayLoseForms(settings)).toBe(true)
})

test('in a second step people see the questions', () => {
  expect(open('LEVEL_TWO', null).items[0]!.readable).toEqual(['INIT', 'L1', 'L2', 'CONFIRM', 'CANCEL'])
})

test('what the second recipients fill in falls to the first ones when there is only one step', () => {
  const settings = open('LEVEL_ONE', null)
  // L2 may read and write here, but LEVEL_ONE has no second step. Closing adds L1 to both lists
  // and leaves L2 in place.
  Object.assign(settings.items[0]!, { readable: ['L2', 'CONFIRM'], writable: ['L2'] })
  const [item] = closeSettings(settings).items
  expect([item!.readable, item!.writable]).toEqual([
    ['L1', 'L2', 'CONFIRM'],
    ['L1', 'L2'],
  ])
})

test('messages that nobody has written yet begin in the own language', () => {
  expect(open('LEVEL_ONE', null).stateMessages).toEqual({
    L1: { en: '' },
    L2: { en: '' },
    CONFIRM: { en: '' },
    CANCEL: { en: '' },
  })
})

test('for visitors there is one list with somebody in it', () => {
  // The null case and the one with two lists both raise an alert, which would otherwise open a
  // real popup.
  vi.spyOn(ZvPopupService, 'alert').mockReturnValue(Promise.resolve(true) as never)
  const cases = [null, { L1: [people('u1')] }, { L1: [people('u1'), people('u2')] }]
  // Two lists fail although both have somebody in them, as visitors can't choose between them.
  // LEVEL_ZERO passes without a look at the recipients.
  expect(cases.map((recipients) => isReadyForVisitors(open('LEVEL_ONE', recipients)))).toEqual([false, true, false])
  expect(isReadyForVisitors(open('LEVEL_ZERO', null))).toBe(true)
})

test('only of several lists with recipients each needs a name, by which the sender chooses', () => {
  const [office, head, empty] = [newList('office@a.de'), newList('head@a.de'), newList('')]
  // The list without an address doesn't count, so office is the only choice and needs no name.
  expect(nameErrors(office, [office, empty])).toEqual({})
  expect(nameErrors(office, [office, head]).required).toBeTruthy()
  office.title = { de: 'Büro' }
  // A name in one language is enough, and head, still unnamed, doesn't affect the result for
  // office.
  expect(nameErrors(office, [office, head]).required).toBe(false)
})
