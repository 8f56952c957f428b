import { reactive, shallowReactive } from 'vue'
import type { Id } from '@/shell/records'
import { createAnswerOrder } from '@/shell/answerOrder'
import { isListOf, storedState } from '@/shell/storage/storedState'
import { isWholePost, type ChannelWrapper, type ContentMetaData } from '../ChannelWrapper'

const isWhole = ({ channel, articlesMetaData }: ChannelWrapper) => {
  const { articleWrappers = [], articleWrappersDraft = [] } = articlesMetaData
  return channel.id && isListOf(articleWrappers, isWholePost) && isListOf(articleWrappersDraft, isWholePost)
}
const stored = storedState<{ metaData: ContentMetaData }>({
  keys: { metaData: 'contentMetaData' },
  version: ['currentChannelCacheVersion', '1.3'],
  owner: ({ metaData }) => metaData.userId,
  isUsable: (last) => isListOf(last.metaData.cachedChannelWrappers, isWhole),
})

let metaData = reactive<ContentMetaData>({ cachedChannelWrappers: [], channelsLoadingState: 'channels_loading' })
const byId = shallowReactive(new Map<Id, ChannelWrapper>())
const order = createAnswerOrder()

/** Gives back the channels of the last run, unless they were another user's; tells whether there were any. */
function restore() {
  const state = stored.restore()
  if (!state) {
    reset()
    return false
  }
  metaData = reactive(state.metaData)
  metaData.channelsLoadingState = 'channels_loaded'
  metaData.activeChannelId = undefined // another tab can have had it open
  metaData.alreadyInitializedLatestArticlesOrComments = false
  byId.clear()
  for (const wrapper of metaData.cachedChannelWrappers) byId.set(wrapper.channel.id, wrapper)
  return true
}

/** For the start page, which is there before the cache has started: it has the channels of the last run. */
function restoreFirst() {
  if (!metaData.userId) restore()
}

/** Screens go on showing the same list, empty now. */
function reset() {
  metaData.cachedChannelWrappers.splice(0)
  byId.clear()
  order.forget()
  setMetaData({
    channelsLoadingState: 'channels_loading',
    activeChannelId: undefined,
    alreadyInitializedLatestArticlesOrComments: false,
    userId: undefined,
  })
  stored.reset({ metaData })
}

const list = () => metaData.cachedChannelWrappers
const changed = () => stored.changed('metaData')

function setMetaData(values: Partial<ContentMetaData>) {
  Object.assign(metaData, values)
  changed()
}

/** Keeps the list by position; those without one stand last. */
function sort() {
  list().sort((a, b) => (a.channel.position ?? Infinity) - (b.channel.position ?? Infinity) || 0)
  changed()
}

function add(wrapper: ChannelWrapper) {
  list().push(wrapper)
  byId.set(wrapper.channel.id, wrapper)
}

function remove(id: Id) {
  order.note(id)
  if (!byId.delete(id)) return
  list().splice(
    list().findIndex(({ channel }) => channel.id === id),
    1,
  )
  changed()
}

/** Holds the channels: one object for each. */
export const channelStore = {
  restore,
  restoreFirst,
  reset,
  hasOldLayout: stored.hasOldLayout,
  order,
  list,
  metaData: () => metaData,
  setMetaData,
  find: (id?: Id | null) => (id ? byId.get(id) : undefined),
  add,
  remove,
  sort,
  /** To be called after a change of a wrapper or one of its posts. */
  changed,
}
