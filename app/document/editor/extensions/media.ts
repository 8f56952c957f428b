import { Node } from '@tiptap/core'
import { BASE_CONFIG } from '@/shell/config'
import { outsideMedia } from '@/ui/html/outsideMedia'

/** The players of the video and music services that we know, by the address that people copy. */
const PLAYERS: [address: RegExp, player: string][] = [
  [
    /^(?:m\.|music\.)?youtube\.com\/(?:watch\?(?:.*&)?v=|shorts\/|embed\/|live\/|v\/)([\w-]+)/,
    'https://www.youtube.com/embed/',
  ],
  [/^youtu\.be\/([\w-]+)/, 'https://www.youtube.com/embed/'],
  [/^(?:player\.)?vimeo\.com\/(?:[\w/]*\/)?(\d+)/, 'https://player.vimeo.com/video/'],
  [/^dailymotion\.com\/video\/(\w+)/, 'https://www.dailymotion.com/embed/video/'],
  [/^open\.spotify\.com\/((?:artist|album|track|playlist|episode|show)\/\w+)/, 'https://open.spotify.com/embed/'],
]

/** The player for an address; nothing when we know none. */
export function playerOf(address: string) {
  const plain = address.trim().replace(/^(?:https?:)?\/\/(?:www\.)?|^www\./i, '')
  for (const [pattern, player] of PLAYERS) {
    const id = pattern.exec(plain)?.[1]
    if (id) return player + id
  }
  return undefined
}

/** Whether texts show this player: the build has to allow its host. */
export const isAllowed = (player: string) =>
  URL.canParse(player) && BASE_CONFIG.page.videoHosts.includes(new URL(player).origin)

/** Whether there is any address that people can put into their texts as a video. */
export const canShowMedia = () => PLAYERS.some(([, player]) => isAllowed(player))

const read = (element: Element) => {
  const url = element.querySelector('[data-oembed-url]')?.getAttribute('data-oembed-url')
  const source = element.querySelector('iframe')?.getAttribute('src')
  const link = url ?? element.querySelector('oembed')?.getAttribute('url') ?? source
  const player = source ?? (link && playerOf(link))
  return link && player ? { url: link, player } : false
}

/** A video or piece of music of another service. */
export const Media = Node.create({
  name: 'media',
  group: 'block',
  atom: true,
  draggable: true,
  addAttributes: () => ({ url: { default: '' }, player: { default: '' } }),
  parseHTML: () => [{ tag: 'figure.media', getAttrs: read }],
  renderHTML: ({ node: { attrs } }) => [
    'figure',
    { class: 'media' },
    ['div', { 'data-oembed-url': attrs.url }, ['iframe', { src: attrs.player, allowfullscreen: '' }]],
  ],
  /** Readers see the player only where the build allows its host, and so do writers. One that came with the text stays away. */
  addNodeView:
    () =>
    ({ node: { attrs } }) => {
      const dom = document.createElement('figure')
      dom.className = 'media'
      const isShown = isAllowed(attrs.player) && !outsideMedia.mustWait(attrs.player)
      const shown = document.createElement(isShown ? 'iframe' : 'span')
      if (isShown) Object.assign(shown, { src: attrs.player, sandbox: 'allow-scripts allow-same-origin' })
      else shown.textContent = attrs.url
      dom.append(shown)
      return { dom }
    },
})
