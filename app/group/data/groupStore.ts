import { reactive, shallowReactive } from 'vue'
import { createAnswerOrder } from '@/shell/answerOrder'
import type { Id, Ms } from '@/shell/records'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { isListOf, storedState } from '@/shell/storage/storedState'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { isSwitchedOff } from '@/tenant/inUse'
import type { Group } from '../Group'
import type { GroupsMetaData, GroupWrapper } from '../GroupWrapper'

const LAST_OPENED = 'lastOpenedGroups'

const stored = storedState<{ groups: GroupWrapper[]; metaData: GroupsMetaData }>({
  keys: { groups: 'cachedGroupWrappers', metaData: 'groupsMetaData' },
  version: ['currentGroupCacheVersion', '1.6'],
  owner: ({ metaData }) => metaData.userId,
  isUsable: (last) => isListOf(last.groups, ({ group }) => group.id),
})

let groups = reactive<GroupWrapper[]>([])
let metaData = reactive<GroupsMetaData>({ groupsLoadingState: 'groups_loading' })
/** The wrappers of the list by their id. */
const byId = shallowReactive(new Map<Id, GroupWrapper>())

/** When a request for groups has left, and its place among all requests and our own changes. */
export interface Reading {
  begun: Ms
  asked: number
}
const order = createAnswerOrder()

/** Gives back the groups of the last run, unless they were another user's; tells whether there were any. */
function restore(): boolean {
  const state = stored.restore()
  if (!state) {
    reset()
    return false
  }
  groups = reactive(state.groups)
  metaData = reactive(state.metaData)
  metaData.groupsLoadingState = 'groups_loaded'
  metaData.alreadyInitializedLatestMessages = false // messages can have come while the app was closed
  byId.clear()
  for (const wrapper of groups) {
    if (wrapper.active) wrapper.active = false // another tab can have had another group open
    byId.set(wrapper.group.id, wrapper)
  }
  linkActiveGroup()
  return true
}

/** Stored, the active group is a copy of its object in the list. */
function linkActiveGroup() {
  const id = metaData.activeGroupWrapper?.group?.id
  if (id && !byId.has(id)) zvRemoteLogger.info(`GroupCacheService: The active group ${id} is not in the cached list`)
  metaData.activeGroupWrapper = undefined
  setActive(id ? byId.get(id) : undefined)
}

/** Screens go on showing the same list and record, empty now. */
function reset() {
  setActive(undefined)
  groups.splice(0)
  byId.clear()
  order.forget()
  metaData.groupsLoadingState = 'groups_loading'
  metaData.alreadyInitializedLatestMessages = false
  metaData.userId = undefined
  stored.reset({ groups, metaData })
  zvStorage.set(LAST_OPENED, [])
}

const startReading = (): Reading => ({ begun: Date.now(), asked: order.ask() })

/** False when the group was changed after the request for this answer had left. */
const isNews = (id: Id, reading: Reading) => order.isNews(id, reading.asked)

/** To be called with each record that comes in; without `reading` it is the answer to a change, newer than all reads. */
const noteChange = (id: Id, reading?: Reading) => order.note(id, reading?.asked)

function add(wrapper: GroupWrapper) {
  groups.push(wrapper)
  byId.set(wrapper.group.id, wrapper)
}

function remove(id: Id) {
  noteChange(id)
  if (!byId.delete(id)) return
  groups.splice(
    groups.findIndex(({ group }) => group.id === id),
    1,
  )
  changed()
}

/** The one place that changes the active group. */
function setActive(wrapper: GroupWrapper | undefined) {
  const before = metaData.activeGroupWrapper
  if (before?.group.id !== wrapper?.group.id && before) before.active = false
  if (wrapper) wrapper.active = true
  metaData.activeGroupWrapper = wrapper
  ZvUpdateService.setActiveGroupId(wrapper?.group.id)
  stored.changed('metaData') // says it for the next start; the list is as it was, and can be long
}

/** Whether the organisation has no such groups, or no chats if it is one. The server can send them all the same. */
const isOff = ({ group }: GroupWrapper) => isSwitchedOff(group.rapid ? 'rapidGroups' : 'groups')

/** A group for whoever wants to show it. */
function findInUse(id?: Id | null) {
  const wrapper = id ? byId.get(id) : undefined
  return wrapper && !isOff(wrapper) ? wrapper : undefined
}

/** To be called after a change of a wrapper. */
const changed = () => stored.changed('groups')

function setMetaData(values: Partial<GroupsMetaData>) {
  Object.assign(metaData, values)
  stored.changed('metaData')
}

/** Holds the groups: one object for each. */
export const groupStore = {
  restore,
  reset,
  hasOldLayout: stored.hasOldLayout,
  startReading,
  isNews,
  noteChange,
  add,
  remove,
  changed,
  setActive,
  setMetaData,
  list: () => groups,
  metaData: () => metaData,
  find: (id?: Id | null) => (id ? byId.get(id) : undefined),
  findInUse,
  isOff,
  activeId: () => metaData.activeGroupWrapper?.group.id,
  createWrapper: (group: Group): GroupWrapper => reactive({ group, displayName: '' }),
  /** The ids of the groups opened last, the newest last. */
  lastOpened() {
    const ids = zvStorage.p[LAST_OPENED] as Id[] | undefined
    return isListOf(ids, Boolean) ? ids : []
  },
  setLastOpened: (ids: Id[]) => zvStorage.set(LAST_OPENED, ids),
}
