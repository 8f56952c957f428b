import { onScopeDispose, watch } from 'vue'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { startState } from '@/shell/config'
import { installed } from '@/shell/Subject'
import { listState } from '@/ui/blocks/listState'
import { loadOperations } from '@/ui/modal/whenUsed'

/** Milliseconds in which the first screen gets the rest of what it shows. */
const FIRST_SCREEN = 2000

const opensNext = [
  () => import('./dashboard/todos/TodoList.vue'),
  () => import('@/group/Group.vue'),
  () => import('@/chat/Messages.vue'),
  () => import('@/document/editor/EditorSurface.vue'),
  () => import('@/channel/article/ShowChannelArticle.vue'),
  () => import('@/document/viewer/photoViewer'),
  () => import('@/channel/choose/ChooseChannel.vue'),
  () => import('@/channel/edit/EditSimplePost.vue'),
  () => import('@/channel/edit/EditPost.vue'),
  () => import('@/event/tab/Events.vue'),
  () => import('@/event/list/MyEvents.vue'),
  () => import('@/event/show/EventShow.vue'),
  () => import('@/event/participation/SetParticipation.vue'),
  () => import('@/group/documents/Documents.vue'),
]

/** Signing out needs no connection. */
const wayOut = () =>
  Promise.all([
    import('@/account/settings/MySpace.vue'),
    import('@/account/switch/SwitchDialog.vue'),
    ...installed.flatMap(({ screens = {} }) => ['switch', 'public', startState()].map((name) => screens[name]?.())),
  ])

/**
 * Loads the code of what mostly follows, when the user's chats are there: on a slow line it would hold them up. One part
 * comes after the other, or whatever is opened meanwhile would wait for all of them.
 */
export function prepareNext(opens: (() => Promise<unknown>)[] = opensNext) {
  let timer: ReturnType<typeof setTimeout> | undefined
  async function prepare() {
    for (const load of [...opens, loadOperations, wayOut]) await load().catch(() => undefined) // the visit tries again
  }
  watch(
    () => listState(GroupCacheService.getGroupsMetaData().groupsLoadingState).loading,
    (loading) => {
      if (!loading) timer ??= setTimeout(prepare, FIRST_SCREEN)
    },
    { immediate: true },
  )
  onScopeDispose(() => clearTimeout(timer))
}
