import { inject, type InjectionKey } from 'vue'

/** What a dialog's layout needs of the frame around it. */
export interface DialogFrame {
  /** Names the dialog for screen readers. */
  titleId: string
  /** Leaves the dialog as Escape does: it may ask first. */
  cancel(): void
}
export const dialogFrame: InjectionKey<DialogFrame> = Symbol('dialog frame')

/** A dialog that is mounted without a frame, as in a test, has nothing to leave. */
export const useDialogFrame = () => inject(dialogFrame, { titleId: '', cancel: () => undefined })

/** Animations last this long, and not at all for people who asked their system for less motion. */
export const transitionDuration = () => (matchMedia('(prefers-reduced-motion: reduce)').matches ? 0 : 200)
