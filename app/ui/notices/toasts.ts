import { computed, ref, shallowReactive } from 'vue'
import { Config } from '@/shell/config'
import { createPanelHeights } from '../screen/panelHeights'

export interface Toast {
  id: number
  kind: 'info' | 'warning'
  text: string
  clickAction?: () => void
  /** The id of the group, channel or form of which it tells. */
  about?: string
  /** How much was new there. */
  sum?: number
}

/** In the order in which they came. */
export const toasts = shallowReactive<Toast[]>([])
const newsWaits = ref(false)
const isWaiting = ({ kind }: Toast) => newsWaits.value && kind === 'info'
export const shownToasts = computed(() => toasts.filter((toast) => !isWaiting(toast)))

/** More would cover the screen: the oldest news make room. */
const MOST = 3
const SHOW_TIME = { info: 5000, warning: 30_000 }
const AFTER_POINTER = 1000
/** In milliseconds: news of a busy place would lie over the page all the time. It rests, unless the user has looked there. */
const REST = 30_000
/** Where no more than so much has come meanwhile, it can be the answer that somebody waits for. */
const FEW = 2
const resting = new Set<Toast>()
const timers = new Map<number, ReturnType<typeof setTimeout>>()
let lastId = 0

/** For a panel at the lower end of a screen: on phones news stays above it. */
export const { usePanel: useNewsAbove, highest: heightBelowNews } = createPanelHeights()

/** A text that is on screen, or rests, isn't shown again. On phones the newest news takes the place of the one before. */
export function showToast(
  kind: Toast['kind'],
  text: string,
  clickAction?: () => void,
  { about, sum = 0 }: Pick<Toast, 'about' | 'sum'> = {},
) {
  const rests = [...resting].filter((toast) => sum - toast.sum! > FEW)
  if ([...toasts, ...rests].some((toast) => toast.text === text)) return
  if (Config.isMobileOrTablet && kind === 'info') closeNews()
  const toast = { id: ++lastId, kind, text, clickAction, about, sum }
  toasts.push(toast)
  if (toasts.length > MOST) closeToast(toasts.find((other) => other.kind === 'info') ?? toasts[0]!)
  closeLater(toast, SHOW_TIME[kind])
}

/** A toast that the pointer rests on stays. */
export const holdToast = (toast: Toast) => clearTimeout(timers.get(toast.id))
export const releaseToast = (toast: Toast) => closeLater(toast, AFTER_POINTER)

function closeLater(toast: Toast, time: number) {
  holdToast(toast)
  if (isWaiting(toast)) return
  timers.set(
    toast.id,
    setTimeout(() => closeToast(toast), time),
  )
}

export function closeToast(toast: Toast) {
  holdToast(toast)
  timers.delete(toast.id)
  const at = toasts.indexOf(toast)
  if (at >= 0) toasts.splice(at, 1)
  if (!toast.about) return
  resting.add(toast)
  setTimeout(() => resting.delete(toast), REST)
}

/** While something small to press is open, news would come under the finger. Its time begins once it shows. */
export function letNewsWait(waits: boolean) {
  if (newsWaits.value === waits) return
  newsWaits.value = waits
  for (const toast of toasts) if (toast.kind === 'info') closeLater(toast, SHOW_TIME.info)
}

/** For a toast that tells of something that is over. */
export const withdrawToast = (text: string) => toasts.filter((toast) => toast.text === text).forEach(closeToast)

/** For news of a place that the user has opened: they would lie over what they tell of. */
export function withdrawNewsOf(id: string) {
  toasts.filter(({ about }) => about === id).forEach(closeToast)
  for (const toast of resting) if (toast.about === id) resting.delete(toast)
}

export function closeAllToasts() {
  while (toasts[0]) closeToast(toasts[0])
  resting.clear()
}

/** News is gone when the list that tells the same opens; it would lie over it. */
export const closeNews = () => toasts.filter(({ kind }) => kind === 'info').forEach(closeToast)
