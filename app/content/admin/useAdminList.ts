import { shallowReactive, shallowRef } from 'vue'
import { newestOnly } from '@/shell/newestOnly'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { useViewEvents } from '@/shell/viewEvents'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { openDialog } from '@/ui/modal/openDialog'
import { withSpinner } from '@/ui/modal/withSpinner'

interface Options<T> {
  /** What the list holds, as "channel". */
  name: string
  /** Gives all of the organisation, in their order; it logs a failure itself. */
  load(): Promise<T[]>
  /** Saves the order of the list, if that can be changed; it tells the user of a failure itself. */
  reorder?(items: T[]): Promise<unknown>
}

/** All records of one kind, for administrators: loaded anew whenever the screen is entered. `AdminList` shows them. */
export function useAdminList<T extends object>({ name, load: loadAll, reorder }: Options<T>) {
  const items = shallowReactive<T[]>([])
  const state = shallowRef<'loading' | 'loaded' | 'failed'>('loading')
  const loadNewest = newestOnly(loadAll)

  /** What is there stays until the answer comes, and when none comes. */
  async function load() {
    state.value = 'loading'
    try {
      const loaded = await loadNewest()
      if (!loaded) return
      items.splice(0, items.length, ...loaded)
      state.value = 'loaded'
    } catch {
      state.value = 'failed'
    }
  }
  useViewEvents({ entered: () => ZvUpdateService.afterStartup(`${name}-admin-controller`, load, true) })

  async function saveOrder() {
    const isSaved = await withSpinner(() => reorder!(items)).then(
      () => true,
      () => false,
    )
    if (!isSaved) return // the next move sends this one as well
    await load()
    NotificationFactory.success()
  }

  /** Waits for an editor, and loads again when it has changed something. */
  async function edit<Result>(dialog: Promise<Result>) {
    const result = await openDialog(dialog, `Admin list (${name}): Error in the editor`)
    if (result) await load()
    return result
  }

  return { name, items, state, load, edit, saveOrder: reorder && saveOrder }
}

export type AdminListState<T extends object> = ReturnType<typeof useAdminList<T>>
