// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { beforeEach, expect, test, vi } from 'vitest'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { tenant } from '@/tenant/tenantRecord'
import { giveOn } from '../leaving/giveOn'
import { countLeavers, giveOnWorkOfLeavers } from './leavers'
import { UserImportService } from './UserImportService'

vi.mock('../leaving/giveOn', () => ({ giveOn: vi.fn<typeof giveOn>(async () => false) }))

const backend = useBackend()
beforeEach(async () => {
  await ZvLanguageService.setLanguage('en')
  await backend.signInHere('mara')
  // The column "Personnel number" can find its field only among the tenant's profile fields, which
  // have to be there before a table is made.
  tenant.value.tenantConfigProfileFieldResponseList = backend.tenant().properties.tenantConfigProfileFieldResponseList
})

const titles = ['ID', 'Personnel number', 'Email', 'Phone', 'Surname', 'Action']
function tableOf(...rows: string[][]) {
  const cellsOf = (row: string[]) => row.flatMap((value, column) => (value ? [[column, { value }]] : []))
  const data = rows.map((row) => Object.fromEntries(cellsOf(row)) as Record<string, { value: string }>)
  const cols = titles.map((fieldName, fieldId) => ({ fieldId, fieldName }))
  return UserImportService.transformExcelCsvData({ cols, data, lines: rows.map((_, at) => at + 2) } as never, 'a.csv')
}

test('before an import deletes people or locks them out, it says how many, and leads to their work', async () => {
  const { users } = backend.tenant()
  // The exact number has to win over the one without zeros: a row with "17" means u12, although
  // "0017" of u10 and u11 is close to it.
  for (const id of ['u10', 'u11']) users.get(id)!.custom1 = '0017'
  users.get('u12')!.custom1 = '17'
  const table = tableOf(
    ['u2', 'P-1', '', '', 'By id', 'delete'],
    ['', 'P-1003', '', '', 'By number', 'DELETE'],
    ['', '17', '', '', 'By another number', 'DELETE'],
    ['', '', 'mailto:Tom@demo.example', '', 'By address', 'DEACTIVATE'],
    ['', '', '', '+49 171 3920001', 'By phone', 'DELETE'],
    ['', '', 'nobody@demo.example', '', 'Unknown', 'DELETE'],
    ['u9', '', '', '', 'Stays', 'UPDATE'],
  )
  // Rows are counted here, not people: the five deletions include the address that belongs to
  // nobody.
  expect(countLeavers(table)).toEqual([
    'Users to be deactivated: 1.',
    'Users to be deleted for good: 5. Their responses stay without the name.',
  ])
  expect(await giveOnWorkOfLeavers(table)).toBe(false)
  // Six rows end an account, but the unknown address finds no one, so five ids remain. They are
  // sorted because the deactivated come before the deleted, whatever their order in the file; as
  // text, "u12" stands before "u2".
  expect(vi.mocked(giveOn).mock.calls[0]![0].toSorted()).toEqual(['u12', 'u2', 'u3', 'u4', 'u5'])
})

test('an import that ends no account asks nothing more', async () => {
  const table = tableOf(['u2', '', '', '', 'Stays', ''])
  expect([countLeavers(table), await giveOnWorkOfLeavers(table)]).toEqual([[], true])
})
