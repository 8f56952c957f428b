/**
 * Some elements in a shown text are the app's own and react to taps. Texts pass through the services as strings, so these
 * elements carry a mark with a secret that changes at each start: nobody who writes a text can know it.
 */
export type OwnElement =
  | { kind: 'image'; url: string; galleryId: string; entityId: string }
  | { kind: 'showMore' }
  | { kind: 'showLess' }

export const MARK = 'data-own'

let secret = ''

function getSecret() {
  secret ||= Array.from(crypto.getRandomValues(new Uint32Array(4)), (part) => part.toString(36)).join('')
  return secret
}

export const isOwnMark = (value: string) => value.startsWith(getSecret())

export function markAsOwn(element: Element, own: OwnElement) {
  element.setAttribute(MARK, getSecret() + JSON.stringify(own))
}

/** Hands out the app's own elements of a sanitised text and takes their marks off, so that no page ever shows the secret. */
export function takeOwnElements(content: ParentNode): [HTMLElement, OwnElement][] {
  return Array.from(content.querySelectorAll<HTMLElement>(`[${MARK}]`), (element) => {
    const own = JSON.parse(element.getAttribute(MARK)!.slice(getSecret().length)) as OwnElement
    element.removeAttribute(MARK)
    return [element, own]
  })
}
