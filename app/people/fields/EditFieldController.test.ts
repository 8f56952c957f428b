// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { createSSRApp, effectScope, nextTick } from 'vue'
import { renderToString } from 'vue/server-renderer'
import { beforeEach, expect, test, vi } from 'vitest'
import { later } from '@/testing/later'
import { AppSystemService } from '@/tenant/AppSystemService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { userIdsOf } from '../../../backend/frame/rights'
import { useEditFieldController } from './EditFieldController'

const backend = useBackend()
/**
 * Stands in for the dialog: press reads the question from its calls, and its answer decides
 * whether a change is sent.
 */
const asked = vi.spyOn(ZvPopupService, 'confirm')
beforeEach(async () => {
  await backend.cause('reset')
  await backend.signInHere('mara')
  vi.spyOn(TenantConfigurationService, 'getTenantProperties').mockReturnValue({
    tenantKey: 'tellimora',
    mapEnabled: true,
    documentDispatchEnabled: true,
  })
  await TenantConfigurationService.getTenantPropertiesFromServerViaTenantKey('tellimora')
  // Forgets the calls of the test before, so that each test sees only its own questions. The
  // answer is yes, as save and remove send nothing without it.
  asked.mockReset().mockResolvedValue(true)
})

/** Deletes a field, or one of its values, or switches it off, and gives the question before it. */
async function press(id: number, value?: string, enabled = true) {
  const field = AppSystemService.getUserProfileCustomFields().find(({ customFieldId }) => customFieldId === id)
  const editor = later<ReturnType<typeof useEditFieldController>>()
  // Runs the controller in the setup of a component that renders nothing, which works without a
  // DOM; the promise hands it out.
  await renderToString(
    createSSRApp({ setup: () => (editor.resolve(useEditFieldController(field, vi.fn())), () => null) }),
  )
  const { copy, remove, save } = await editor.promise
  // Without a value no option is left out. With one, save finds it missing from the copy and takes
  // it for deleted.
  copy.multiSelectAttributes = copy.multiSelectAttributes.filter((option) => option.multiSelectAttributeId !== value)
  copy.enabled = enabled
  await (value || !enabled ? save() : remove())
  // The question is the second argument of confirm. Where nobody was asked, this gives the text
  // “undefined”.
  return String(asked.mock.lastCall?.[1])
}

/** How many people are in each user group, and how many hold a value. */
function count(name = '', value = '') {
  const tenant = backend.tenant()
  // Splitting compares whole ids: 2,12 and 31 give 2, 12 and 31, so 1 isn't found in 12.
  const holders = [...tenant.users.values()].filter(
    ({ state, custom2, custom3 }) => state !== 'DELETED' && `${custom2},${custom3}`.split(',').includes(value),
  )
  const groups = [...tenant.userGroups.values()].map(({ id, title }) => ({
    name: title.en,
    people: userIdsOf(tenant, { userIds: [], userGroupIds: [id] }).size,
  }))
  return [{ name, people: holders.length }, ...groups]
}

test.each([
  { of: 'the field “Site”', id: 2, others: ['“Desk”', '“Colleagues”'], losing: 2 },
  { of: 'a field that nothing goes by', id: 8, others: [], losing: 0 },
  { of: 'the place of people on maps', id: 7, others: ['“Colleagues”'], losing: 0 },
  { of: 'the number that documents find people by', id: 1, others: ['“Pay slips”'], losing: 0 },
  { of: 'Hamburg', id: 2, value: '12', others: ['“Desk”', '“Colleagues”'], losing: 3 },
  { of: 'Vienna', id: 2, value: '21', others: ['“Colleagues”'], losing: 2 },
  { of: 'Team lead', id: 3, value: '31', others: [], losing: 1 },
])(
  'the question before $of goes says what people lose then, and how many',
  async ({ of, id, value, others, losing }) => {
    const { users, userGroups } = backend.tenant()
    // Holds 12 beside 2, and the rule below names both: once 12 is deleted, 2 is still there to
    // belong to the group by.
    users.get('u4')!.custom2 = '2,12'
    Object.assign(userGroups.get('ug4')!, { everybody: false, userVisibility: { custom2: ['2', '12', '21'] } })
    const before = count(of, value)
    const question = await press(id, value)
    const after = count(of, value)
    const lost = before.map(({ name, people }, index) => ({ name, people: people - after[index]!.people }))
    // The numbers come from the backend's own state before and after, not from the editor. Names
    // that nobody loses drop out, as in the question.
    const expected = lost.flatMap(({ name, people }) => (people ? `“${name}” (${people})` : []))
    expect(expected).toHaveLength(losing)
    // Names with a number come first, then those without one. A question that quotes nothing gives
    // null here, of which the set is empty.
    expect([...new Set(question.match(/“[^”]*”( \(\d+\))?/g))]).toEqual([...expected, ...others])
  },
)

test('all who have the role of a superior are said to lose it, administrators too, and nobody else', async () => {
  const { users } = backend.tenant()
  for (const id of ['u1', 'u10', 'u11']) users.get(id)!.custom3 = '31'
  // u11 is left out: it holds the option without being made a superior, so it counts for the value
  // (4) but not for the role (3).
  for (const id of ['u1', 'u10']) users.get(id)!.superior = true
  const question = await press(3, '31')
  expect(question.match(/“Team lead” \(\d\)/g)).toEqual(['“Team lead” (4)', '“Team lead” (3)'])
  expect(['u1', 'u2', 'u10'].map((id) => users.get(id)!.superior)).toEqual([false, false, false])
})

test('the question before a field is switched off names the maps that it empties', async () => {
  expect(await press(7, undefined, false)).toContain('Users disappear from these maps: “Colleagues”.')
  // Switching off deletes no options, so no values or groups are listed, and this field isn't a
  // place on maps either.
  expect(await press(2, undefined, false)).toBe('Your changes affect the profiles of all users.')
})

test('nobody is asked without knowing what is lost', async () => {
  // The losses are looked up before the dialog opens, so a failure there must end the deletion
  // without a question.
  await backend.cause('fail', { match: 'usergroup/admin', status: 500, times: 1 })
  await press(2)
  expect(asked).not.toHaveBeenCalled()
})

test.each([true, false])(
  'a field is as mandatory as before (%s) once the second factor was only tried',
  async (was) => {
    // An effect scope and not a server render, in which Vue wouldn't run the watchers that this is
    // about.
    const { copy } = effectScope().run(() => useEditFieldController(undefined, vi.fn()))!
    copy.mandatory = was
    const seen: boolean[] = []
    for (const isOn of [true, false]) {
      copy.multiFactorAuth = isOn
      // The watcher runs only after the current code has finished.
      await nextTick()
      seen.push(copy.mandatory)
    }
    expect(seen).toEqual([true, was])
  },
)
