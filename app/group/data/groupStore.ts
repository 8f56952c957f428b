/** Holds the groups: one object for each. */
import { reactive, shallowReactive } from 'vue'
import { createAnswerOrder } from '@/shell/answerOrder'
import type { Id, Ms } from '@/shell/records'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { isListOf, storedState } from '@/shell/storage/storedState'
import { zvStorage } from '@/shell/storage/zvStorage'
import { subjects } from '@/shell/subjects'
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
let facts = reactive<GroupsMetaData>({ groupsLoadingState: 'groups_loading' })
/** The wrappers of the list by their id. */
const byId = shallowReactive(new Map<Id, GroupWrapper>())

/** When a request for groups has left, and its place among all requests and our own changes. */
export interface Reading {
  begun: Ms
  asked: number
}
const order = createAnswerOrder()

/** Gives back the groups of the last run, unless they were another user's; tells whether there were any. */
export function restore(): boolean {
  const state = stored.restore()
  if (!state) {
    reset()
    return false
  }
  groups = reactive(state.groups)
  facts = reactive(state.metaData)
  facts.groupsLoadingState = 'groups_loaded'
  facts.alreadyInitializedLatestMessages = false // messages can have come while the app was closed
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
  const id = facts.activeGroupWrapper?.group?.id
  if (id && !byId.has(id)) zvRemoteLogger.info(`GroupCacheService: The active group ${id} is not in the cached list`)
  facts.activeGroupWrapper = undefined
  setActive(id ? byId.get(id) : undefined)
}

/** Screens go on showing the same list and record, empty now. */
export function reset() {
  setActive(undefined)
  groups.splice(0)
  byId.clear()
  order.forget()
  facts.groupsLoadingState = 'groups_loading'
  facts.alreadyInitializedLatestMessages = false
  facts.userId = undefined
  stored.reset({ groups, metaData: facts })
  zvStorage.set(LAST_OPENED, [])
}

export const startReading = (): Reading => ({ begun: Date.now(), asked: order.ask() })

/** False when the group was changed after the request for this answer had left. */
export const isNews = (id: Id, reading: Reading) => order.isNews(id, reading.asked)

/** To be called with each record that comes in; without `reading` it is the answer to a change, newer than all reads. */
export const noteChange = (id: Id, reading?: Reading) => order.note(id, reading?.asked)

export function add(wrapper: GroupWrapper) {
  groups.push(wrapper)
  byId.set(wrapper.group.id, wrapper)
}

export function remove(id: Id) {
  noteChange(id)
  if (!byId.delete(id)) return
  groups.splice(
    groups.findIndex(({ group }) => group.id === id),
    1,
  )
  changed()
}

/** The one place that changes the active group. */
export function setActive(wrapper: GroupWrapper | undefined) {
  const before = facts.activeGroupWrapper
  if (before?.group.id !== wrapper?.group.id && before) before.active = false
  if (wrapper) wrapper.active = true
  facts.activeGroupWrapper = wrapper
  ZvUpdateService.setActiveGroupId(wrapper?.group.id)
  stored.changed('metaData') // says it for the next start; the list is as it was, and can be long
}

/** Whether the organisation has no such groups, or no chats if it is one. The server can send them all the same. */
export const isOff = ({ group }: GroupWrapper) => isSwitchedOff(group.rapid ? 'rapidGroups' : 'groups')

/** A group for whoever wants to show it. */
export function findInUse(id?: Id | null) {
  const wrapper = id ? byId.get(id) : undefined
  return wrapper && !isOff(wrapper) ? wrapper : undefined
}

/** To be called after a change of a wrapper. */
export const changed = () => stored.changed('groups')

export function setMetaData(values: Partial<GroupsMetaData>) {
  Object.assign(facts, values)
  stored.changed('metaData')
}

export const hasOldLayout = stored.hasOldLayout
export const list = () => groups
export const metaData = () => facts
export const find = (id?: Id | null) => (id ? byId.get(id) : undefined)
export const activeId = () => facts.activeGroupWrapper?.group.id
export const createWrapper = (group: Group): GroupWrapper =>
  reactive({ group, displayName: '', ...subjects.event?.getEventInfos(group.id) })

/** The ids of the groups opened last, the newest last. */
export function lastOpened() {
  const ids = zvStorage.p[LAST_OPENED] as Id[] | undefined
  return isListOf(ids, Boolean) ? ids : []
}

export const setLastOpened = (ids: Id[]) => zvStorage.set(LAST_OPENED, ids)
