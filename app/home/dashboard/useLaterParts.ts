import { computed, ref, shallowRef, watch } from 'vue'
import type { Appearance } from '@/account/appearance/appearance'
import { userServices } from '@/shell/subjects'
import { useViewEvents } from '@/shell/useViewEvents'
import { isInUse } from '@/tenant/inUse'
import { PHONE_WIDTH } from '@/ui/screen/widths'
import { BESIDE_CHATS } from './besideChats'
import { useKeptRoom } from './useKeptRoom'

/** In pixels: above the chats the posts are a low strip. */
const postRoom = () => (innerWidth < BESIDE_CHATS ? 88 : 440)
/** One line of tasks. */
const taskRoom = () => (innerWidth > PHONE_WIDTH ? 58 : 50)

/** The parts of the page that show tasks and news, once their services are there. */
export function useLaterParts(appearance: () => Appearance | undefined) {
  const loadedParts = shallowRef<typeof import('./later')>()
  /** Without the user's choice the posts would hide for a moment. */
  const parts = computed(() => (appearance() ? loadedParts.value : undefined))
  const { heights, isKnown, measure } = useKeptRoom({
    todoBox: taskRoom(),
    postBox: (appearance()?.showArticles ?? isInUse('channels')) ? postRoom() : 0,
  })
  async function load() {
    const [loaded] = await Promise.all([import('./later'), userServices.started])
    loadedParts.value = loaded
  }
  void load()
  watch(parts, measure, { once: true, flush: 'post' })
  /** Whoever has no tasks keeps their room at the very first look: the chats below can be pressed already. */
  const isFirstLook = ref(!isKnown)
  useViewEvents({ left: () => void (isFirstLook.value = false) })
  function roomOf(name: 'todoBox' | 'postBox') {
    if (parts.value) return name === 'todoBox' && isFirstLook.value ? { minHeight: `${taskRoom()}px` } : undefined
    return heights[name] ? { height: `${heights[name]}px` } : undefined
  }
  return { parts, roomOf, isKnown }
}
