import type { Directive } from 'vue'
import { Config, zvHelper } from '@/shell/config'
import { fileAddress } from '@/device/fileAddress'

export interface Medium {
  src: string
  /** The list that the medium belongs to, and its place there: when it ends, the next one starts. */
  parentId?: string
  index?: number
}

const RETRY_AFTER = 10_000

interface Player {
  medium: Medium
  retry?: ReturnType<typeof setTimeout>
}
const players = new Map<HTMLMediaElement, Player>()

/** Whether the player shows no picture of a video before it plays, unless it starts a moment later. */
const needsFirstFrame = () =>
  (zvHelper.isNativeShellPresent() && (Config.OS.isIOS || Config.OS.isAndroid)) ||
  Boolean(Config.UA.isSafariBrowser || Config.OS.isBrowserIOS)

function load(element: HTMLMediaElement, { src }: Medium) {
  const isVideo = element.tagName === 'VIDEO'
  element.src = fileAddress.completeUrl(src) + (isVideo && needsFirstFrame() ? '#t=0.1' : '')
}

function playNext({ parentId, index }: Medium) {
  if (parentId === undefined || index === undefined) return
  for (const [element, { medium }] of players) {
    if (medium.parentId !== parentId || medium.index !== index + 1) continue
    element.play().catch(() => undefined) // the browser may want a touch first
    element.scrollIntoView({ behavior: 'smooth', block: 'center' })
  }
}

/** The source of an audio or video element. Loads again while it fails. */
export const vZvStreaming: Directive<HTMLMediaElement, Medium> = {
  mounted(element, { value }) {
    const player: Player = { medium: value }
    players.set(element, player)
    element.addEventListener('error', () => {
      clearTimeout(player.retry)
      player.retry = setTimeout(() => load(element, player.medium), RETRY_AFTER)
    })
    element.addEventListener('ended', () => playNext(player.medium))
    load(element, value)
  },
  updated(element, { value }) {
    const player = players.get(element)!
    const isOther = player.medium.src !== value.src
    player.medium = value
    if (isOther) load(element, value)
  },
  unmounted(element) {
    clearTimeout(players.get(element)?.retry)
    players.delete(element)
  },
}
