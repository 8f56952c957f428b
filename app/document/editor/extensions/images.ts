import { Node } from '@tiptap/core'
import type { Node as TextNode } from '@tiptap/pm/model'
import { isBackendUrl } from '@/shell/config'
import { allowedClasses, allowedStyles } from '@/ui/html/allowedStyles'
import { outsideMedia } from '@/ui/html/outsideMedia'
import { withoutCredentials } from '@/ui/html/withoutCredentials'
import { t } from '@/shell/languages/texts'
import { completeUrl } from '@/shell/http/completeUrl'
import { editorText } from '../editorTexts'
import { pictureUploads } from '../pictureUploads'

const attribute = (name: string, clean = (value: string) => value) => ({
  default: null,
  parseHTML: (element: Element) => {
    const image = element.matches('img') ? element : element.querySelector('img')
    return clean(image?.getAttribute(name) ?? '') || null
  },
})

const picture = {
  src: attribute('src', withoutCredentials),
  alt: attribute('alt'),
  class: attribute('class', allowedClasses),
  style: attribute('style', allowedStyles),
}

/** The picture as it leaves the editor: one that is still on its way has no address yet. */
const written = ({ attrs: { src, alt, class: name, style } }: TextNode) => ({
  class: name,
  style,
  src: pictureUploads.addressOf(src),
  alt,
})

const ownClasses = new WeakMap<Element, string[]>()

/** Changes the classes of the text only: the editor puts some of its own on the same elements. */
function setClasses(element: Element, value: string | null) {
  const names = value?.split(/\s+/).filter(Boolean) ?? []
  element.classList.remove(...(ownClasses.get(element) ?? []))
  element.classList.add(...names)
  ownClasses.set(element, names)
}

/**
 * Our pictures need the sign-in in their address here, since elements send no headers. It never enters the text. Those of
 * other hosts that came with the text wait for a click, as they do for readers.
 */
function show(image: HTMLImageElement, node: TextNode) {
  const { src, alt, class: name, style } = node.attrs
  setClasses(image, name)
  image.style.cssText = style ?? ''
  image.alt = alt ?? ''
  image.classList.toggle('zv-uploading', pictureUploads.isRunning(src))
  const mustWait = Boolean(src) && outsideMedia.mustWait(src)
  image.title = mustWait ? t('common.button.show_picture') : ''
  image.onclick = mustWait
    ? () => {
        outsideMedia.want(src)
        show(image, node)
      }
    : null
  if (mustWait) return image.removeAttribute('src')
  const address = isBackendUrl(src ?? '') ? completeUrl(src) : (src ?? '')
  if (image.getAttribute('src') !== address) image.src = address
}

/** A picture within a line. */
export const Picture = Node.create({
  name: 'picture',
  group: 'inline',
  inline: true,
  draggable: true,
  addAttributes: () => picture,
  parseHTML: () => [{ tag: 'img[src]' }],
  renderHTML: ({ node }) => ['img', written(node)],
  addNodeView:
    () =>
    ({ node }) => {
      const dom = document.createElement('img')
      show(dom, node)
      const update = (next: TextNode) => {
        if (next.type !== node.type) return false
        show(dom, next)
        return true
      }
      return { dom, update }
    },
})

const PLACE = /\bimage-style-([\w-]+)/

/** A picture on its own, with room for a caption. */
export const Figure = Node.create({
  name: 'figure',
  group: 'block',
  content: 'inline*',
  draggable: true,
  isolating: true,
  defining: true,
  addAttributes: () => ({
    ...picture,
    /** How it stands: to the side with text around it, or between the lines. */
    place: { default: null, parseHTML: (element) => PLACE.exec(element.className)?.[1] ?? null },
    boxStyle: {
      default: null,
      parseHTML: (element) => (element.matches('figure') && allowedStyles(element.getAttribute('style') ?? '')) || null,
    },
    href: {
      default: null,
      parseHTML: (element) => element.querySelector('a:has(> img)')?.getAttribute('href') ?? null,
    },
  }),
  parseHTML: () => [
    {
      tag: 'figure',
      getAttrs: (element) => (element.querySelector('img[src]') && !element.matches('.table, .media') ? null : false),
      contentElement: (element) =>
        (element as Element).querySelector('figcaption') ?? document.createElement('figcaption'),
    },
  ],
  renderHTML({ node }) {
    const { href } = node.attrs
    const image = ['img', written(node)] as const
    return ['figure', look(node), href ? ['a', { href }, image] : image, ['figcaption', 0]]
  },
  addNodeView:
    () =>
    ({ node, editor, getPos }) => {
      const dom = document.createElement('figure')
      const image = document.createElement('img')
      const contentDOM = document.createElement('figcaption')
      contentDOM.dataset.placeholder = editorText('Caption')
      dom.append(image, contentDOM)
      // A click would go to the nearest text, which is the caption.
      image.addEventListener('click', () => {
        const position = getPos()
        if (position !== undefined) editor.chain().setNodeSelection(position).focus().run()
      })
      const update = (next: TextNode) => {
        if (next.type !== node.type) return false
        const { class: name, style } = look(next)
        setClasses(dom, name)
        dom.style.cssText = style ?? ''
        show(image, next)
        return true
      }
      update(node)
      // The caption is the text of this node; its picture changes only through the tools.
      const ignoreMutation = (mutation: { target: globalThis.Node; type: string }) =>
        mutation.type !== 'selection' && !contentDOM.contains(mutation.target)
      return { dom, contentDOM, update, ignoreMutation }
    },
})

function look({ attrs: { place, boxStyle } }: TextNode): { class: string; style: string | null } {
  const names = ['image', place && `image-style-${place}`, /width/.test(boxStyle ?? '') && 'image_resized']
  return { class: names.filter(Boolean).join(' '), style: boxStyle }
}
