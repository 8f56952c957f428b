import { shallowRef } from 'vue'

/** Whether what is drawn now goes to paper: that is read later, and doesn't scroll. */
export const isPrinting = shallowRef(false)
