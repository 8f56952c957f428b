import { countText } from '@/shell/languages/countText'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import * as ZvPhoneNumberService from '@/ui/utilities/ZvPhoneNumberService'
import type { CustomValues, User } from '@/user/data/User'
import { UserDataService } from '@/user/data/UserDataService'
import { withoutZeros } from '@/user/data/UserImport'
import { giveOn } from '../leaving/giveOn'
import { withoutLink, type UserImportRow, type UserImportTable } from './importTable'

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

/** By what the server finds the person of a row, the surest first. An address is never taken for a number. */
const marksOf = (id?: string, number?: string, address?: string, phone?: string) =>
  Object.entries({ id, number, plain: withoutZeros(number), address: address?.toLowerCase(), phone }).flatMap(
    ([kind, value]) => (value ? `${kind} ${value}` : []),
  )

/** The ids of the people whom the rows name. */
async function findPeople(rows: UserImportRow[], { cols }: UserImportTable): Promise<Id[]> {
  const { users } = await UserDataService.searchAdvancedForUsers(ALL)
  const key = cols.find(({ matched }) => matched?.isRefId)
  const numberOf = (user: User) => user[`custom${key?.matched?.value}` as keyof CustomValues]
  const people = new Map(
    users.flatMap((user) =>
      marksOf(user.id, numberOf(user), user.email, user.mobilePhoneNumber).map((mark) => [mark, user.id]),
    ),
  )
  const cellOf = (row: UserImportRow, type: string) =>
    row[cols.find(({ matched }) => matched?.type === type)?.fieldId ?? '']?.value
  const found = rows.map(async (row) => {
    const phone = cellOf(row, 'LOGIN_MOBILE_PHONE_NUMBER')
    const wanted = marksOf(
      cellOf(row, 'ID'),
      row[key?.fieldId ?? '']?.value,
      withoutLink(cellOf(row, 'LOGIN_EMAIL_ADDRESS') ?? ''),
      phone && (await ZvPhoneNumberService.getFormattedPhoneNumberE164(phone)),
    )
    return wanted.flatMap((mark) => people.get(mark) ?? []).slice(0, 1)
  })
  return [...new Set((await Promise.all(found)).flat())]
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
