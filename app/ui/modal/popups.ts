import { shallowReactive, watch } from 'vue'
import type { PopupText } from './markupText'
import { hideNotice, notice } from './notice'

export interface PopupButton {
  text: string
  /** The answer that stands out. */
  isMain?: boolean
  /** What it does can't be undone: it is red. */
  isNegative?: boolean
  /** Gives the answer. */
  onTap?(): unknown
}
export interface PopupContent {
  title?: PopupText
  body?: PopupText
  cssClass?: string
  buttons: PopupButton[]
  kind: 'question' | 'message'
  /** The answer of Escape and the back button; without it the popup waits for one of its buttons. */
  dismissed?: { answer: unknown }
}
export interface OpenPopup extends PopupContent {
  id: number
  isOpen: boolean
  isShown: boolean
  answer: (value?: unknown) => void
}

/** Resolves with the answer; `close` gives one from code. */
export type PopupPromise<Answer> = Promise<Answer> & { close: (answer?: Answer) => void }

export const popups = shallowReactive<OpenPopup[]>([])
let lastId = 0

export function openPopup<Answer>(content: PopupContent): PopupPromise<Answer> {
  let resolve: (answer: Answer) => void
  const promise = new Promise<Answer>((done) => (resolve = done))
  const popup: OpenPopup = shallowReactive({
    ...content,
    id: ++lastId,
    isOpen: true,
    isShown: false,
    answer(value?: unknown) {
      resolve(value as Answer)
      popup.isOpen = false
      if (!popup.isShown) removePopup(popup)
    },
  })
  if (notice.value?.kind === 'success') hideNotice() // it would lie over the text
  popups.push(popup)
  return Object.assign(promise, { close: popup.answer })
}

export function removePopup(popup: OpenPopup) {
  const at = popups.indexOf(popup)
  if (at >= 0) popups.splice(at, 1)
}

export const areMessagesShown = () => popups.some(({ kind, isOpen }) => kind === 'message' && isOpen)

/** Dialogs that open again after a failure wait for this: they would lie over the message that tells of it. */
export async function messagesRead() {
  if (areMessagesShown()) await new Promise((done) => watch(areMessagesShown, done, { once: true }))
}
