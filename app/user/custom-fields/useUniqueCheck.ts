import { ref } from 'vue'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { newestOnly } from '@/shell/newestOnly'
import { UserDataService } from '../data/UserDataService'
import { reportFailure } from '@/ui/modal/reportFailure'

/**
 * Asks the server whether somebody else already has a value. Only the newest question counts. `ownValue` is free without a
 * question: the server would find it taken by the edited person.
 */
export function useUniqueCheck(customFieldId: number, ownValue?: string) {
  const isChecking = ref(false)
  const isTaken = ref(false)

  /** True when the value is free; nothing when a newer one has overtaken it. */
  async function check(value: string): Promise<boolean | undefined> {
    isTaken.value = false
    isChecking.value = true
    const isFree = await askNewest(value)
    if (isFree === undefined) return undefined
    isChecking.value = false
    isTaken.value = !isFree
    return isFree
  }

  const askNewest = newestOnly(async (value: string) => {
    if (value.trim() === ownValue) return true
    try {
      await UserDataService.validateUniqueValueCustomField(customFieldId, value.trim())
    } catch (error) {
      if (ServerErrorService.conflict(error)) return false
      // The server judges the value again when it is saved.
      reportFailure(error, 'EditCustomFieldController: Error validate unique value custom field')
    }
    return true
  })

  return { isChecking, isTaken, check }
}
