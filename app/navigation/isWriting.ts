import { shallowRef } from 'vue'

/** Set while a screen itself, not a dialog, holds changes that aren't saved. */
export const isWriting = shallowRef(false)
