import { shallowReactive, shallowRef } from 'vue'
import { succeeds } from '@/shell/succeeds'
import { useResumeWhileShown } from '@/shell/update/refreshWhileShown'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { useViewEvents } from '@/shell/useViewEvents'
import type { ModalParameters } from '@/ui/modal/ModalPresenterService'
import { findNewest } from '@/ui/modal/findNewest'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { openDialog } from '@/ui/modal/openDialog'
import { withSpinner } from '@/ui/modal/withSpinner'
import { groupPeople } from '@/user/roles/groupPeople'
import { saveMoves } from './saveMoves'

interface Options<T> {
  /** The name of what the list holds, as "channels". */
  name: string
  /** Gives all of the organisation in their order; it logs a failure itself. */
  load(): Promise<T[]>
  /** Saves the order of the list, where that can be changed; it tells the user of a failure itself. */
  reorder?(items: T[]): Promise<unknown>
  /** Gives the id, where that isn't the `id` of the record. */
  idOf?(item: T): unknown
}

/**
 * All records of one kind, for administrators: loaded anew whenever the screen is entered, or its user is back at the app.
 * `AdminList` shows them.
 */
export function useAdminList<T extends object>({
  name,
  load: loadAll,
  reorder,
  idOf = (item) => (item as { id?: unknown }).id,
}: Options<T>) {
  const items = shallowReactive<T[]>([])
  const state = shallowRef<'loading' | 'loaded' | 'failed'>('loading')
  /** Counts loads and moves: an answer that was asked for before the newest of them is old. */
  let newest = 0
  /** The order that was loaded or saved last: what differs from it was moved here. */
  let known: unknown[] = []
  function show(order: T[]) {
    items.splice(0, items.length, ...order)
    known = items.map(idOf)
  }

  let dropped = Promise.resolve()
  /** For somebody who takes a record into the hand: answers wait for the drop, they would put another one there. */
  function hold() {
    let drop!: () => void
    dropped = new Promise((resolve) => (drop = resolve))
    return drop
  }

  /** Loads the list. What is there stays until the answer comes, and when none comes. */
  async function renew() {
    const mine = ++newest
    void groupPeople.renew()
    const loaded = await loadAll().catch(() => undefined)
    await dropped
    if (mine !== newest) return
    if (loaded) show(loaded)
    state.value = loaded ? 'loaded' : 'failed'
  }
  /** The same for whoever waits for it: a list that was empty may not be any more. */
  function load() {
    state.value = 'loading'
    return renew()
  }
  useViewEvents({ entered: () => ZvUpdateService.afterStartup(`${name}-admin-controller`, load, true) })

  /**
   * Sends the order. The server takes it as a whole: what others have moved or added since the list was loaded stays as
   * it is now.
   */
  async function sendOrder() {
    const own = [...items]
    const order = await saveMoves({
      known,
      items: own,
      idOf,
      load: () => loadAll().catch(() => [...items]),
      reorder: reorder!,
    })
    known = own.map(idOf)
    if (!isMoved) show(order)
  }

  let isSaving = false
  let isMoved = false
  // Saving an order loads by itself, and an answer from before it would take the order back.
  useResumeWhileShown(`${name}-admin-controller`, () => (isSaving ? undefined : renew()))
  /** Saves the order. Moves that come while one is on its way are saved together after it. */
  async function saveOrder() {
    newest++
    state.value = 'loaded'
    isMoved = true
    if (isSaving) return
    isSaving = true
    isMoved = false
    const isSaved = await succeeds(withSpinner(sendOrder)) // else the next move sends this one as well
    isSaving = false
    if (isMoved) await saveOrder()
    else if (isSaved) NotificationFactory.success()
  }

  /**
   * Opens the editor of a record, or of a new one, and loads again when it has closed: some save parts of a record before
   * that.
   */
  async function edit<Parameters extends object, Result>(
    show: (parameters: Parameters & ModalParameters) => Promise<Result>,
    parametersOf: (item?: T) => Parameters,
    item?: T,
  ) {
    // Others can have changed the record since the list was loaded.
    const renewed = item && findNewest(loadAll(), (other) => idOf(other) === idOf(item)).then(parametersOf)
    const dialog = show({ ...parametersOf(item), renewed })
    const result = await openDialog(dialog, `Admin list of ${name}: Error in the editor`)
    await (result ? load() : renew())
    return result
  }

  return { items, state, load, hold, edit, saveOrder: reorder && saveOrder }
}

export type AdminListState<T extends object> = ReturnType<typeof useAdminList<T>>
