import { watch } from 'vue'
import { appEvents, rootEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { unlessGone } from '@/shell/http/unlessGone'
import { t, type TextKey } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { createSavedMarks } from '@/shell/savedMarks'
import { sameSession, watchSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { singleFlight } from '@/shell/singleFlight'
import { createUnwanted } from '@/shell/unwanted'
import { ZvTaskPoolService } from '@/shell/update/ZvTaskPoolService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { isInUse, isSwitchedOff, type Part } from '@/tenant/inUse'
import { reportFailure } from '@/ui/modal/reportFailure'
import { NOTHING_WRITTEN, tellIfImpossible } from '@/ui/modal/tellIfImpossible'
import { whenUsed } from '@/ui/modal/whenUsed'
import { showToast } from '@/ui/notices/toasts'
import type { ContentRecord } from './ContentRecord'
import { hasReader, isOfOthers, reader } from './readers'
import type { RecordCalls } from './recordCalls'
import { createRecordStore, type Wrapping } from './recordStore'

const { saveMerged } = whenUsed(() => import('@/ui/modal/saveMerged'), 'saveMerged')

type Entry = Pick<ContentRecord, 'id' | 'favorite'>

interface Kind<Entity extends Entry, Wrapper> extends Wrapping<Entity, Wrapper> {
  /** As the user's token calls them, if it says which ones the user sees. */
  name: string
  calls: Omit<RecordCalls<Entity>, 'reorder' | `${string}Entry`>
  /** The part of the app that they are, if the organisation can do without. */
  part?: Part
  displayNameOf(wrapper: Wrapper): string
  /** Whether a record is on screen: when it is gone, its reader is led home. */
  isOpen(id: Id): boolean
  /** Lets go of what hangs on a record that is gone. */
  letGo?(id: Id): void
  /** When the records of the last run are loaded anew, in milliseconds after the start. */
  firstRefresh?: number
  /** Whether the user owns a record. Some kinds have owners, who change them as administrators do. */
  isOwner?(id: Id): boolean
  /** What people read in place of the general words, by what has failed: "creating one". */
  failures?: Record<string, [body: TextKey, title: TextKey]>
}

/**
 * The cache of one kind of the organisation's records, such as its calendars. It alone writes them, and tells the user when
 * something that they asked for has failed.
 */
export function recordCache<Entity extends Entry, Wrapper extends object>(kind: Kind<Entity, Wrapper>) {
  const { name, calls, recordOf, displayNameOf, part, isOpen, firstRefresh = 20_000, isOwner = () => false } = kind
  const isEnabled = () => !part || isInUse(part)
  const store = createRecordStore(kind)
  const find = (id: Id | undefined) => (isEnabled() ? store.find(id) : undefined)
  const log = (failure: string) => `Cache of ${name}: Error ${failure}`
  function leadHome(lostId: Id) {
    const wasOpen = isOpen(lostId)
    kind.letGo?.(lostId)
    if (wasOpen) appEvents.send('navigate-request:home', { lostId })
  }
  const unwanted = createUnwanted()
  /** For what others have deleted or closed: without a word the last press of a button would seem to have led home. */
  function leaveLost(wrapper: Wrapper) {
    const { id } = recordOf(wrapper)
    if (isOpen(id) && !unwanted.has(id))
      showToast('warning', t('in-app-notification.group_gone', { groupName: displayNameOf(wrapper) }))
    leadHome(id)
  }

  const loads = singleFlight(async (isOver) => {
    const progress = store.list().length ? 'refreshing' : 'loading'
    // What says that the last try has failed stays until one succeeds: it would come and go, and move what stands below.
    if (store.progress() !== 'refreshing_error') store.setProgress(progress)
    const asked = store.order.ask()
    try {
      const answer = await sameSession(UserService.signedIn() ? calls.load() : calls.loadPublic())
      store.take(answer, asked).forEach(leaveLost)
      store.setProgress('loaded')
    } catch (error) {
      if (isOver()) throw error
      reportFailure(error, log('loading them'))
      store.setProgress(`${progress}_error`)
      throw error
    }
  })

  const dropOthers = () => void (isOfOthers(store.reader()) && reset())
  /** Loads the records: those of the user, or of the public area. Fails when it can't; the loading state tells of it, too. */
  function refresh() {
    dropOthers()
    return loads.joinNext()
  }
  /**
   * Gives a record; nothing when there is no such one. Waits for a load when it isn't held, since links also come right after
   * the sign-in, and fails when that can't be had.
   */
  async function findOrLoad(id: Id) {
    if (!find(id)) await loads.join()
    return find(id)
  }
  /** Loads the records for callers that don't wait. */
  const reload = async () => {
    if (hasReader() && isEnabled()) await refresh().catch(() => undefined)
  }

  function reset() {
    loads.forget()
    store.reset()
  }

  function clearCache() {
    reset()
    return reload()
  }
  /** Signed-out start screens call this at each entry: what visitors have already stays. */
  const signedOut = () => store.reader() === reader() || clearCache()

  /** Reports a failure, and looks what there is now: somebody else can have deleted what the user wants to change. */
  function report(error: unknown, failure: string, tell = true) {
    reportFailure(error, log(failure), { tell: tell && (kind.failures?.[failure] ?? true) })
    if (ServerErrorService.notFound(error)) void reload()
  }

  /** Whether the user may change the record itself, as owners and administrators do. */
  const mayEdit = ({ id }: { id: Id }) => UserService.hasRoleAdmin() || isOwner(id)

  /** Does what the user has asked for: tells of a failure, and fails then. */
  async function perform<T>(
    work: Promise<T>,
    failure: string,
    tell = true,
    isStillPossible = () => true,
    reasonKey?: TextKey,
  ) {
    try {
      return await sameSession(work)
    } catch (error) {
      const isImpossible = await tellIfImpossible(error, isStillPossible, reasonKey)
      report(error, failure, tell && !isImpossible)
      throw error
    }
  }

  /** Takes over the answer to a change. When two have crossed, only the server knows what is in the record now. */
  async function take({ record, asked }: { record: Entity; asked: number }) {
    if (store.order.isNews(record.id, asked)) store.merge(record)
    else await reload()
  }

  const ask = async (request: Promise<Entity>) => ({ asked: store.order.ask(), record: await request })

  /** Changes one record. */
  async function change(request: () => Promise<Entity>) {
    const answer = await sameSession(ask(request()))
    await take(answer)
    const held = store.find(answer.record.id)
    return held ? recordOf(held) : answer.record
  }

  function showFavorite(favorite: boolean, id: Id) {
    store.order.note(id)
    const held = store.find(id)
    if (held) recordOf(held).favorite = favorite
    store.changed()
  }
  const favorites = createSavedMarks({
    name,
    send: (favorite: boolean, id: Id) => ask(calls.markAsFavorite(id, favorite)),
    take,
    show: showFavorite,
  })

  /** Makes a record a favourite, or takes it off. The screens show it at once; it goes back when the server refuses. */
  async function markAsFavorite(wrapper: Wrapper) {
    const { id, favorite: isOn } = recordOf(wrapper)
    const isOver = watchSession()
    try {
      await favorites.toggle(id, isOn, (favorite) => {
        recordOf(wrapper).favorite = favorite // in an editor it can be another object than the one that is held
        showFavorite(favorite, id)
      })
    } catch (error) {
      if (!isOver()) report(error, 'marking a favourite')
    }
  }

  /** Writes to the server. What it has done is done, also when the list can't be loaded after it. */
  async function write<T>(work: Promise<T>, failure: string, isStillPossible?: () => boolean) {
    const result = await perform(work, failure, true, isStillPossible)
    await reload()
    return result
  }

  /** For administrators: all records that there are. Whoever shows them says by itself when they can't be loaded. */
  const loadAll = async (tell = false) =>
    part && isSwitchedOff(part)
      ? []
      : perform(calls.loadAll(), 'loading all of the organisation', tell, () => !tell || UserService.hasRoleAdmin())

  /** The record as the server has it now. Owners see theirs only among those that they read. */
  async function loadNewest(id: Id) {
    if (UserService.hasRoleAdmin()) return (await loadAll(true)).find((record) => record.id === id)
    await perform(refresh(), 'loading the newest one')
    const held = store.find(id)
    return held && recordOf(held)
  }

  const update = (edited: Entity, before: Entity) =>
    saveMerged({
      before,
      edited,
      load: () => loadNewest(edited.id),
      send: (merged) => write(calls.update(merged), 'changing one', () => mayEdit(edited)),
    })

  async function remove({ id }: Pick<Entity, 'id'>) {
    // An owner finds nothing either when the record is there for others only: administrators see all that there is.
    const deletion = UserService.hasRoleAdmin() ? unlessGone(calls.remove(id)) : calls.remove(id)
    await unwanted.during(id, () => perform(deletion, 'deleting one', true, () => mayEdit({ id }), NOTHING_WRITTEN))
    store.remove(id)
    leadHome(id)
    void reload()
  }

  let isStarted = false
  function start() {
    if (isStarted) return
    isStarted = true
    const isRestored = store.restore()
    favorites.start()
    const task = `${name}_load_${name}`
    ZvUpdateService.onStartup(name, () =>
      isRestored ? ZvUpdateService.callWithDelayAndLowPrio(task, firstRefresh, reload) : reload(),
    )
    ZvUpdateService.onInterval(name, reload)
    ZvUpdateService.onSignInAndSignOut(
      name,
      () => ZvTaskPoolService.runWithHighPrio(`${task}_after_signin`, reload),
      signedOut,
    )
    rootEvents.on('user:signin', dropOthers) // the loading itself begins a moment later
    ZvUpdateService.onChangedLanguage(name, store.derive)
    watch(isEnabled, reload)
    if (UserService.isInToken(name)) {
      appEvents.on(`usertoken:${name}-have-changed`, reload)
      // That event doesn't tell of the first one that a user may see. A sign-in loads by itself.
      watch(
        () => UserService.seesAny(name),
        (seesAny) => void (seesAny && store.progress() === 'loaded' && reload()),
      )
    }
    for (const event of ['userprofile:changed-own-userprofile', 'tenant-properties:updated', 'menu:refresh'] as const)
      appEvents.on(event, reload)
  }

  return {
    start,
    clearCache,
    /** The records in their order; live. */
    list: () => (isEnabled() ? store.list() : []),
    find,
    findOrLoad,
    /** What the app shows of a record, also of one that isn't held. */
    wrap: (record: Entity) => kind.wrap(record),
    /** To be called after a change of what stands beside a record. */
    changed: store.changed,
    /** For screens that are there before the cache has started: they have the records of the last run. */
    restore: store.restore,
    derive: store.derive,
    /** For `listState`. */
    loadingState: () => `${name}_${store.progress()}`,
    refresh,
    reload,
    mayEdit,
    /** For `entryWrites`. */
    change,
    report,
    markAsFavorite,
    create: (record: Omit<Entity, 'id'>) => write(calls.create(record), 'creating one'),
    /** `before` is the record as the user has found it. */
    update,
    remove,
    loadAll,
    write,
  }
}
