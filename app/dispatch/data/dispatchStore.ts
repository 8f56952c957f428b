/*
 * Keeps the kinds of personal documents in one reactive object and passes it on to the stored
 * state. A stored list can be restored first; a full list from the server then replaces it, while
 * single records are merged or dropped. Menus read a sorted list computed from the same object.
 */
import { computed, reactive, toRaw } from 'vue'
import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { storedState } from '@/shell/storage/storedState'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { nameOf } from '@/user/custom-fields/customFields'
import type { DocumentDispatchDefinition, DocumentDispatchDefinitionWrapper } from './Dispatch'

interface DispatchMetaData {
  userId?: Id
  cachedDispatchDefinitionWrappers: DocumentDispatchDefinitionWrapper[]
  definitionsLoadingState: `document_dispatch_definitions_${
    | 'loading'
    | 'refreshing'
    | 'loaded'
    | 'loading_error'
    | 'refreshing_error'}`
}

const stored = storedState<{ metaData: DispatchMetaData }>({
  keys: { metaData: 'dispatchMetaData' },
  // The stored list belongs to the user whose id it carries, which is how a restore can tell it
  // from another user's.
  owner: ({ metaData }) => metaData.userId,
})
/**
 * A function, because merge pushes into the array: a shared constant would not stay empty. The
 * undefined userId is written out, since Object.assign overwrites only the keys that it is given.
 */
const empty = (): DispatchMetaData => ({
  userId: undefined,
  cachedDispatchDefinitionWrappers: [],
  definitionsLoadingState: 'document_dispatch_definitions_loading',
})
const metaData = reactive(empty())
const changed = () => stored.changed('metaData')

/** Gives back what the last run has stored, unless it was another user's; tells whether there was any. */
function restore() {
  const state = stored.restore()?.metaData
  const definitionsLoadingState = 'document_dispatch_definitions_loaded'
  // The stored loading state is overruled: the last run may have ended in the middle of a refresh,
  // and nobody would ever finish that one.
  Object.assign(metaData, state ? { ...state, definitionsLoadingState } : empty())
  stored.reset({ metaData })
  return state !== undefined
}

function reset() {
  Object.assign(metaData, empty())
  stored.reset({ metaData })
}

function setState(state: DispatchMetaData['definitionsLoadingState']) {
  metaData.definitionsLoadingState = state
  changed()
}

const find = (id: Id | undefined) =>
  metaData.cachedDispatchDefinitionWrappers.find(
    ({ documentDispatchDefinition }) => documentDispatchDefinition.id === id,
  )

/** Puts a record from the server into the one object of its kind. */
function merge(definition: DocumentDispatchDefinition) {
  const wrapper: DocumentDispatchDefinitionWrapper = {
    documentDispatchDefinition: definition,
    documentDispatchDefinitionDisplayName: nameOf(definition.title),
  }
  const known = find(definition.id)
  // The known object is changed in place, so whoever holds it sees the new values. A replacement
  // would leave them with the old record.
  if (known) Object.assign(known, wrapper)
  else metaData.cachedDispatchDefinitionWrappers.push(wrapper)
  changed()
}

function keepOnly(isKept: (id: Id) => boolean) {
  // Filtering the raw array puts plain wrappers back into the state instead of their reactive
  // proxies.
  const wrappers = toRaw(metaData.cachedDispatchDefinitionWrappers)
  metaData.cachedDispatchDefinitionWrappers = wrappers.filter(({ documentDispatchDefinition: { id } }) => isKept(id))
  changed()
}

/**
 * Takes over the server's complete list. With 1 and 2 held and 2 and 3 given, 1 goes, 2 is updated
 * in its own object and 3 is added at the end. The array is therefore not in display order; the
 * computed list sorts by position.
 */
function take(definitions: DocumentDispatchDefinition[]) {
  const ids = new Set(definitions.map(({ id }) => id))
  keepOnly((id) => ids.has(id))
  metaData.userId = UserService.getUserId() ?? undefined
  for (const definition of definitions) merge(definition)
}

/**
 * Display names are kept as finished texts and have to be worked out again from the titles when
 * the language changes.
 */
function translate() {
  for (const wrapper of metaData.cachedDispatchDefinitionWrappers)
    wrapper.documentDispatchDefinitionDisplayName = nameOf(wrapper.documentDispatchDefinition.title)
  changed()
}

/** For menus: none when the organisation doesn't use them. */
const visible = computed(() =>
  TenantConfigurationService.getTenantProperties().documentDispatchEnabled
    ? metaData.cachedDispatchDefinitionWrappers.toSorted(
        (a, b) => a.documentDispatchDefinition.position - b.documentDispatchDefinition.position,
      )
    : [],
)

/** Holds the kinds of personal documents that the user may send: one object for each. */
export const dispatchStore = {
  restore,
  reset,
  setState,
  state: () => metaData.definitionsLoadingState,
  take,
  merge,
  drop: (dropped: Id) => keepOnly((id) => id !== dropped),
  changed,
  translate,
  // Counts what is held, also while the organisation's setting keeps the menus empty.
  hasAny: () => metaData.cachedDispatchDefinitionWrappers.length > 0,
  visible: () => visible.value,
  find,
}
