import { shallowRef } from 'vue'
import type { PopupText } from './markupText'

export type NoticeKind = 'success' | 'info' | 'back' | 'forward' | 'spinner'
export interface Notice {
  kind: NoticeKind
  message?: PopupText
  subject?: PopupText
  /** Of a spinner: what is being written has no part in its work, and goes on. */
  letsWrite?: boolean
}

/** The one notice on screen. */
export const notice = shallowRef<Notice>()

let timer: ReturnType<typeof setTimeout> | undefined

/** Takes the place of the notice on screen, whose time is over with that. */
export function showNotice(next: Notice, showTime?: number) {
  clearTimeout(timer)
  notice.value = next
  if (showTime !== undefined) timer = setTimeout(hideNotice, showTime)
}

export function hideNotice() {
  clearTimeout(timer)
  notice.value = undefined
}
