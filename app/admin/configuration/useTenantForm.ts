import { extend } from 'quasar'
import { onScopeDispose, reactive, shallowRef, toRaw, watch } from 'vue'
import { backEntry } from '@/shell/backEntry'
import { t } from '@/shell/languages/texts'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { changesOf, editableOf, saveTenantChanges } from '@/tenant/tenantChanges'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { TenantProperties } from '@/tenant/TenantProperties'
import type { Form } from '@/ui/blocks/form'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { askBeforeReload } from '@/ui/utilities/leaveWarning'

interface Options<T extends object> {
  /** What the screen edits, as a copy of the organisation's record. */
  of(record: TenantProperties): T
  /** Gives what the server has now. */
  save(changes: Partial<T>): Promise<T>
  /** For the log. */
  failure: string
  /** After everything typed was dropped. */
  dropped?(): void
}

/** For screens that edit the settings of the record themselves. */
export const ofSettings: Options<TenantProperties> = {
  of: editableOf,
  save: async (changes) => editableOf(await saveTenantChanges(changes)),
  failure: 'AppConfigurationController: Error saving tenant properties',
}

/** Blanks come along with what is pasted, and the server refuses an address that has any. */
function trimTexts(record: Record<string, unknown>) {
  for (const [name, value] of Object.entries(record)) if (typeof value === 'string') record[name] = value.trim()
}

const held = TenantConfigurationService.getTenantProperties

/**
 * A screen on which administrators edit the organisation's record. What they have changed stays over a newer record, also
 * one that comes while they type; leaving the screen asks.
 */
export function useTenantForm<T extends object>(form: Form, { of, save, failure, dropped }: Options<T>) {
  let before = of(held())
  const copy = shallowRef(reactive(of(held())) as T)
  const isChanged = shallowRef(false)
  /** Counts how often everything was dropped, for parts that keep something of their own. */
  const round = shallowRef(0)
  const changes = () => changesOf(before, toRaw(copy.value))
  const hasChanges = () => Object.keys(changes()).length > 0

  function take(record: T, kept: Partial<T>) {
    before = record
    copy.value = reactive({ ...extend<T>(true, {} as T, record), ...kept }) as T
  }
  watch(held, (record) => take(of(record), changes()))
  watch(copy, () => (isChanged.value ||= hasChanges()), { deep: true })

  async function saveChanges() {
    if (!(await form.submit())) return
    trimTexts(copy.value)
    const sent = extend<T>(true, {} as T, toRaw(copy.value))
    try {
      const saved = await withSpinner(() => save(changesOf(before, sent)), t('common.notification.save_progress'))
      take(saved, changesOf(sent, toRaw(copy.value))) // the fields can be typed in meanwhile
      isChanged.value = hasChanges()
      NotificationFactory.success()
    } catch (error) {
      reportFailure(error, failure, { tell: true })
    }
  }

  function cancel() {
    take(of(held()), {})
    isChanged.value = false
    round.value++
    dropped?.()
  }

  onScopeDispose(askBeforeReload(() => isChanged.value))
  // A guard of the screen itself would come before dialogs that the back button closes.
  const stopAsking = router.beforeEach(async (to, from) => {
    if (!isChanged.value || to.name === from.name) return true
    if (backEntry.returnFirst(to)) return false
    if (UserService.signedIn() && !(await ZvPopupService.showReallyLeavePageQuestion())) return false
    cancel()
    return true
  })
  onScopeDispose(stopAsking)

  return { copy, isChanged, round, save: saveChanges, cancel }
}
