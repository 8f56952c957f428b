import { extend } from 'quasar'
import { onBeforeMount, onScopeDispose, reactive, shallowRef, toRaw, watch } from 'vue'
import { isWriting } from '@/navigation/isWriting'
import * as navigationHistory from '@/navigation/navigationHistory'
import { backEntry } from '@/shell/backEntry'
import { appEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { changesOf, editableOf, newestRecord } from '@/tenant/tenantChanges'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { TenantProperties } from '@/tenant/TenantProperties'
import type { Form } from '@/ui/blocks/form'
import { keptForm } from '@/ui/modal/keptForm'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportAdminFailure } from '@/ui/modal/reportAdminFailure'
import { saveMerged } from '@/ui/modal/saveMerged'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { askBeforeReload } from '@/ui/utilities/leaveWarning'
import { askToOpen } from './askToOpen'
import { mergeSettings } from './mergeSettings'

interface Options<T extends object> {
  /** What the screen edits, as a copy of the organisation's record. */
  of(record: TenantProperties): T
  /** The newest settings with what was edited, so that what others have saved meanwhile holds. */
  merge(before: T, edited: T, newest: T): T
  /** What the server has now. */
  load(): Promise<T>
  /** Asks about what follows from the settings; nothing while there is no need to. */
  confirm?(merged: T): Promise<boolean> | undefined
  /** Saves the settings, and gives what the server has then. */
  send(merged: T): Promise<T>
  /** What the log says of a failure. */
  failure: string
  /** Called after everything typed was dropped. */
  dropped?(): void
  /** Whether what was typed may be stored when the session ends by itself: nothing that is secret. */
  isKept?: boolean
}

/** For screens that edit the settings of the record themselves. */
export const ofSettings: Options<TenantProperties> = {
  of: editableOf,
  merge: mergeSettings,
  load: newestRecord,
  confirm: askToOpen,
  send: async (merged) => editableOf(await TenantConfigurationService.saveTenantProperties(merged)),
  failure: 'AppConfigurationController: Error saving tenant properties',
  isKept: true,
}

/** Takes off the blanks that come along with what is pasted: the server refuses an address that has any. */
function trimTexts(record: Record<string, unknown>) {
  for (const [name, value] of Object.entries(record)) if (typeof value === 'string') record[name] = value.trim()
}

const held = TenantConfigurationService.getTenantProperties

/**
 * A screen on which administrators edit the organisation's record. What they have changed stays over a newer record, also
 * one that comes while they type; leaving the screen asks.
 */
export function useTenantForm<T extends object>(form: Form, options: Options<T>) {
  const { of, merge, load, confirm, send, failure, dropped, isKept } = options
  let before = of(held())
  const copy = shallowRef(reactive(of(held())) as T)
  const isChanged = shallowRef(false)
  /** Counts how often everything was dropped, for parts that keep something of their own. */
  const round = shallowRef(0)
  const hasChanges = () => Object.keys(changesOf(before, toRaw(copy.value))).length > 0

  /** Goes on with another record, and with what was edited since `old`. */
  function take(record: T, old = record, edited = old) {
    before = record
    copy.value = reactive(merge(old, edited, extend<T>(true, {} as T, record))) as T
  }
  watch(held, (record) => take(of(record), before, toRaw(copy.value)))
  watch(
    copy,
    () => {
      isChanged.value ||= hasChanges()
      keep()
    },
    { deep: true },
  )
  watch(isChanged, (is) => (isWriting.value = is))
  onScopeDispose(() => (isWriting.value = false))

  async function saveChanges() {
    if (!(await form.submit())) return
    trimTexts(copy.value)
    const edited = extend<T>(true, {} as T, toRaw(copy.value))
    const progress = t('common.notification.save_progress')
    try {
      const saved = await saveMerged<T, T>({
        before,
        edited,
        load: () => withSpinner(load, progress),
        merge,
        confirm,
        send: (merged) => withSpinner(() => send(merged), progress),
      })
      if (!saved) return // the user has thought better of it
      take(saved, edited, toRaw(copy.value)) // the fields can be typed in meanwhile
      isChanged.value = hasChanges()
      NotificationFactory.success()
    } catch (error) {
      await reportAdminFailure(error, failure)
    }
  }

  function cancel() {
    take(of(held()))
    isChanged.value = false
    keep()
    round.value++
    dropped?.()
  }

  const name = `configuration/${String(router.currentRoute.value.name)}`
  const kept = keptForm<T>({ name })
  const keep = (isOpen = true) => void (isKept && kept.keep(toRaw(copy.value), before, before, isOpen))
  appEvents.use('close-all-modals', (data) => data?.automaticSignOut && keep(false))
  // What was kept comes back now, and not sooner: whoever paints the settings has to watch them by then.
  onBeforeMount(() => {
    const left = isKept && kept.take(before)
    if (left) take(before, { ...before, ...left.before }, { ...before, ...left.edited })
  })

  const needsSaving = () => isChanged.value
  onScopeDispose(askBeforeReload(needsSaving, () => !isKept && isChanged.value))
  // This is no guard of the screen itself: that would come before dialogs that the back button closes.
  const stopAsking = router.beforeEach(async (to, from) => {
    if (!isChanged.value || to.name === from.name) return true
    if (backEntry.returnFirst(to)) return false
    if (UserService.signedIn() && !(await ZvPopupService.showReallyLeavePageQuestion())) {
      navigationHistory.stayAt({ type: 'app-admin-realm', id: String(from.name), params: {} })
      return false
    }
    cancel()
    return true
  })
  onScopeDispose(stopAsking)

  return { copy, isChanged, round, save: saveChanges, cancel }
}
