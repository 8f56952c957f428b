import { countText } from '@/shell/languages/countText'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvPhoneNumberService } from '@/ui/utilities/ZvPhoneNumberService'
import type { CustomValues, User } from '@/user/data/User'
import { UserDataService } from '@/user/data/UserDataService'
import { withoutZeros } from '@/user/data/UserImport'
import { giveOn } from '../leaving/giveOn'
import { withoutLink, type UserImportColumn, type UserImportRow, type UserImportTable } from './importTable'

/** More people than any organisation has. */
const ALL = 1_000_000

/** The rows that end people's accounts in this way. */
function rowsThat(action: 'DELETE' | 'DEACTIVATE', { cols, data }: UserImportTable) {
  const column = cols.find(({ matched }) => matched?.type === 'ACTION')?.fieldId ?? ''
  return data.filter((row) => row[column]?.value.toUpperCase() === action)
}

/** Says how many people an import locks out and deletes. */
export function countLeavers(table: UserImportTable) {
  const texts = { DEACTIVATE: 'deactivated', DELETE: 'deleted' } as const
  return (['DEACTIVATE', 'DELETE'] as const).flatMap((action) => {
    const count = rowsThat(action, table).length
    return count ? t(`users.popup.body.start_import_now.${texts[action]}`, { count: countText(count) }) : []
  })
}

const numberOf = (user: User, field: string) => user[`custom${field}` as keyof CustomValues]

/** The ways in which the server finds the person of a row, the surest first. */
const ways: {
  isIn(matched: NonNullable<UserImportColumn['matched']>): boolean
  valueOf(user: User, field: string): string | undefined
  read?(cell: string): string | undefined | Promise<string | undefined>
}[] = [
  { isIn: ({ type }) => type === 'ID', valueOf: ({ id }) => id },
  { isIn: ({ isRefId }) => Boolean(isRefId), valueOf: numberOf },
  {
    isIn: ({ isRefId }) => Boolean(isRefId),
    valueOf: (user, field) => withoutZeros(numberOf(user, field)),
    read: withoutZeros,
  },
  {
    isIn: ({ type }) => type === 'LOGIN_EMAIL_ADDRESS',
    valueOf: ({ email }) => email?.toLowerCase(),
    read: (cell) => withoutLink(cell).toLowerCase(),
  },
  {
    isIn: ({ type }) => type === 'LOGIN_MOBILE_PHONE_NUMBER',
    valueOf: ({ mobilePhoneNumber }) => mobilePhoneNumber,
    read: ZvPhoneNumberService.getFormattedPhoneNumberE164,
  },
]

/** The ids of the people whom the rows name. */
async function findPeople(rows: UserImportRow[], { cols }: UserImportTable): Promise<Id[]> {
  const { users } = await UserDataService.searchAdvancedForUsers(ALL)
  const found = new Map<UserImportRow, Id>()
  for (const { isIn, valueOf, read = (cell: string) => cell } of ways) {
    const column = cols.find(({ matched }) => matched && isIn(matched))
    if (!column) continue
    const ids = new Map(users.map((user) => [valueOf(user, column.matched!.value), user.id]))
    for (const row of rows) {
      const value = row[column.fieldId] && (await read(row[column.fieldId]!.value))
      const id = value && ids.get(value)
      if (id && !found.has(row)) found.set(row, id)
    }
  }
  return [...new Set(found.values())]
}

/** Shows what nobody looks after once an import has run. False when the administrator doesn't want to go on. */
export async function giveOnWorkOfLeavers(table: UserImportTable) {
  const rows = [...rowsThat('DEACTIVATE', table), ...rowsThat('DELETE', table)]
  if (!rows.length) return true
  try {
    const userIds = await withSpinner(() => findPeople(rows, table))
    return !userIds.length || (await giveOn(userIds))
  } catch (error) {
    reportFailure(error, 'giveOnWorkOfLeavers: Error finding the people of an import')
    return true
  }
}
